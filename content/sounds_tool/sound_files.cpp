/*
 * Packs samples into a complete Ogg Vorbis file in memory. The encoder cuts the samples into
 * blocks, each block is turned into packets, and the Ogg stream gathers these into pages, which
 * are appended to the result. The header packets go in first, as a decoder needs them before any
 * audio.
 */
#include <vorbis/vorbisenc.h>

#include <algorithm>

#include "content/sounds_tool/sound_maker.h"

namespace content {

using engine::kSamplesPerSecond;
using engine::Stereo;

std::string asVorbis(const Stereo& sound) {
  std::string out;
  vorbis_info info;
  vorbis_info_init(&info);
  constexpr double kShort = 20;  // seconds; longer ones are packed harder, as they take most of the space
  const float quality = sound.seconds() > kShort ? 0 : .35f;
  if (vorbis_encode_init_vbr(&info, 2, kSamplesPerSecond, quality) != 0)
    throw base::BadOperation("The Vorbis encoder could not be started.");
  vorbis_comment comment;
  vorbis_comment_init(&comment);
  vorbis_dsp_state state;
  vorbis_analysis_init(&state, &info);
  vorbis_block block;
  vorbis_block_init(&state, &block);
  ogg_stream_state stream;
  ogg_stream_init(&stream, 1);

  const auto page = [&](const ogg_page& oggPage) {
    out.append(reinterpret_cast<char*>(oggPage.header), oggPage.header_len);
    out.append(reinterpret_cast<char*>(oggPage.body), oggPage.body_len);
  };
  ogg_packet headers[3];
  ogg_page oggPage;
  vorbis_analysis_headerout(&state, &comment, &headers[0], &headers[1], &headers[2]);
  // The flush after the headers ends their page, as Vorbis wants the audio to begin on a new one.
  for (ogg_packet& header : headers) ogg_stream_packetin(&stream, &header);
  while (ogg_stream_flush(&stream, &oggPage)) page(oggPage);

  constexpr size_t kPiece = 4096;
  constexpr int kPage = 16 << 10;  // bytes; each page has a header, and seeking goes to the start of a page
  for (size_t from = 0;; from += kPiece) {
    // 10000 samples go in as 4096, 4096, 1808 and 0. The comparison comes first because the
    // unsigned size() - from would wrap around. Both channels must be equally long.
    const size_t count = from < sound.left.size() ? std::min(kPiece, sound.left.size() - from) : 0;
    if (count > 0) {
      float** room = vorbis_analysis_buffer(&state, static_cast<int>(count));
      std::copy_n(sound.left.begin() + static_cast<long>(from), count, room[0]);
      std::copy_n(sound.right.begin() + static_cast<long>(from), count, room[1]);
    }
    // A count of 0 tells the encoder that the sound has ended. The loop is left only after the
    // blocks that this releases are fetched.
    vorbis_analysis_wrote(&state, static_cast<int>(count));
    while (vorbis_analysis_blockout(&state, &block) == 1) {
      vorbis_analysis(&block, nullptr);
      vorbis_bitrate_addblock(&block);
      ogg_packet packet;
      while (vorbis_bitrate_flushpacket(&state, &packet)) {
        ogg_stream_packetin(&stream, &packet);
        while (ogg_stream_pageout_fill(&stream, &oggPage, kPage)) page(oggPage);
      }
    }
    if (count == 0) break;
  }
  while (ogg_stream_flush(&stream, &oggPage)) page(oggPage);

  // The state refers to the info, so the info is cleared last.
  ogg_stream_clear(&stream);
  vorbis_block_clear(&block);
  vorbis_dsp_clear(&state);
  vorbis_comment_clear(&comment);
  vorbis_info_clear(&info);
  return out;
}

}  // namespace content
