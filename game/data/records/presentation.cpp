/*
 * Ties the small interface records to names and wire numbers. The facts tell apart texts that look
 * alike: kResourcePath marks the path of an asset, kRefersTo the id of another record, and
 * kFlagsOf gives names to the bits of a number.
 */
#include "game/data/records/presentation.h"

#include "game/data/records/field_facts.h"
#include "game/data/records/sound.h"

CITY_TABLE(ProtoPrefab, field<&T::prefabPath>("prefabPath").wire(1).about(&kResourcePath));

// ValidTargets is a plain number in the struct; the flag table lets tools show 5 as HOME and
// OFFICE.
CITY_TABLE(ProtoColorPalette, field<&T::PaletteAssetPath>("PaletteAssetPath").wire(1),
           field<&T::ValidTargets>("ValidTargets").wire(2).about(&kFlagsOf<ColorTarget>),
           field<&T::SubType>("SubType").wire(3));

CITY_TABLE(ProtoMinigame, field<&T::PrefabPath>("PrefabPath").wire(1).about(&kResourcePath),
           field<&T::CooldownSeconds>("CooldownSeconds").wire(2), field<&T::Icon>("Icon").wire(3));

// PrefabName is marked as an asset path in spite of its name, so an id of a ProtoPrefab does not
// belong here.
CITY_TABLE(ProtoParticles, field<&T::PrefabName>("PrefabName").wire(1).about(&kResourcePath),
           field<&T::PoolSize>("PoolSize").wire(2), field<&T::RequireIOS>("RequireIOS").wire(3),
           field<&T::RackFeature>("RackFeature").wire(4));

// Numbers 1 and 4 are skipped, so productionTemplateID has 5 although it follows 3.
CITY_TABLE(ProtoPushNotification, field<&T::pushNotificationType>("pushNotificationType").wire(2),
           field<&T::developmentTemplateID>("developmentTemplateID").wire(3),
           field<&T::productionTemplateID>("productionTemplateID").wire(5), field<&T::settingId>("settingId").wire(6),
           field<&T::trackingData>("trackingData").wire(7),
           field<&T::ClickTrackLaunchReason>("ClickTrackLaunchReason").wire(8),
           field<&T::ClickTrackChannel>("ClickTrackChannel").wire(9),
           field<&T::ClickTrackCategory>("ClickTrackCategory").wire(10),
           field<&T::ClickTrackSubCategory>("ClickTrackSubCategory").wire(11));

CITY_TABLE(ProtoPlayerStat, field<&T::Order>("Order").wire(3), field<&T::Type>("Type").wire(4),
           field<&T::Format>("Format").wire(5));

// The text key is not stored: locKey is only its suffix, and TextKey() adds the prefix.
CITY_TABLE(ProtoImpactText, field<&T::count>("count").wire(1),
           field<&T::audio>("audio").wire(2).about(&kRefersTo<ProtoSound>), field<&T::locKey>("locKey").wire(3),
           field<&T::minLevel>("minLevel").wire(4), field<&T::maxLevel>("maxLevel").wire(5));

CITY_TABLE(ProtoLoadingScreenTip, field<&T::PrefabName>("PrefabName").wire(1));

// ResolvedRef has no entry, as PostLoadFixup sets it from StrRef.
CITY_TABLE(ProtoCyclicFixupExample, field<&T::StrRef>("StrRef").wire(1), field<&T::Data>("Data").wire(2));
