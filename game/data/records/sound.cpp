/*
 * Lists the stored fields of a sound event: its files, how it is mixed and ducked, its limits on
 * simultaneous voices, and its ranges of distance, volume and pitch.
 */
#include "game/data/records/sound.h"

#include "game/data/records/field_facts.h"

// Only soundFiles carries an extra fact, kSoundList, which sets it apart from an ordinary list of
// texts. The wire numbers 1, 4, 22 and 23 are not used here. The id is not in the list, as it
// belongs to ProtoData.
CITY_TABLE(ProtoSound, field<&T::soundFiles>("soundFiles").wire(2).about(&kSoundList), field<&T::loop>("loop").wire(3),
           field<&T::group>("group").wire(5), field<&T::comment>("comment").wire(6),
           field<&T::throwawayChance>("throwawayChance").wire(7), field<&T::priority>("priority").wire(8),
           field<&T::MusicDuckingVolume>("MusicDuckingVolume").wire(9),
           field<&T::FanfareDuckingVolume>("FanfareDuckingVolume").wire(10),
           field<&T::FXDuckingVolume>("FXDuckingVolume").wire(11), field<&T::restoretime>("restoretime").wire(12),
           field<&T::restoreoffset>("restoreoffset").wire(13), field<&T::overrideExisting>("overrideExisting").wire(14),
           field<&T::musicFadeoutTime>("musicFadeoutTime").wire(15), field<&T::is3D>("is3D").wire(16),
           field<&T::minDistance>("minDistance").wire(17), field<&T::maxDistance>("maxDistance").wire(18),
           field<&T::maxSimultaneousVoices>("maxSimultaneousVoices").wire(19),
           field<&T::killNewestIfMaxReached>("killNewestIfMaxReached").wire(20),
           field<&T::RackFeature>("RackFeature").wire(21), field<&T::mixerChannel>("mixerChannel").wire(24),
           field<&T::TimeToDuckingVolume>("TimeToDuckingVolume").wire(25), field<&T::volumeMin>("volumeMin").wire(26),
           field<&T::volumeMax>("volumeMax").wire(27), field<&T::pitchMin>("pitchMin").wire(28),
           field<&T::pitchMax>("pitchMax").wire(29));
