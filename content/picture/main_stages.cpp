// stages FOLDER OUT: every stage of the content as a template.
#include <iostream>

#include "base/io/files.h"
#include "content/picture/stage_template.h"

// Each output keeps the file name of its stage. The first error ends the run with 1, and templates
// written before it stay in the output folder; a wrong number of arguments gives 2 before anything
// is touched.
int main(int count, char** words) {
  if (count != 3) return std::cerr << "stages CONTENT_FOLDER OUT_FOLDER\n", 2;
  try {
    const std::string content = words[1], out = words[2];
    base::makeFolder(out);
    for (const std::string& file : base::listFiles(base::joinPath(content, "stages"))) {
      base::replaceFile(base::joinPath(out, file), content::stageTemplate(base::joinPath(content, "stages/" + file),
                                                                          base::joinPath(content, "looks")));
    }
    return 0;
  } catch (const std::exception& error) {
    std::cerr << error.what() << "\n";
    return 1;
  }
}
