/*
 * Holds the records of the generic tournament requests, in two sets: one whose entries name a user
 * and a device, and one whose entries name a profile. Both build on the same small bases for the
 * feature id and the player's entry, and both use the same parameters records. The fields
 * functions are not virtual, and one in a derived struct hides that of its base. Each derived
 * record that has its own therefore calls the base's first; without that call the inherited
 * members would be neither sent nor read.
 */
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "cloud/api/Profiles.h"
#include "cloud/api/Users.h"
#include "engine/core/Environment.h"
#include "engine/types/Fields.h"
#include "engine/types/Types.h"

// Tournaments that are named by a feature.
namespace QuellarModules::QuellarCloud::Api {

struct GenericTournamentIdParameters {
  std::optional<std::string> FeatureId;
  void fields(engine::Fields& f) { f("featureId", FeatureId); }
};

// Sends three keys: featureId through the base's fields function, then joinparams and score. The
// last two have no fixed shape here.
struct GenericTournamentJoinParameters : GenericTournamentIdParameters {
  engine::Value Joinparams, Score;
  void fields(engine::Fields& f) {
    GenericTournamentIdParameters::fields(f);
    f("joinparams", Joinparams), f("score", Score);
  }
};

struct GenericTournamentSubmitParameters : GenericTournamentIdParameters {
  engine::Value Score;
  void fields(engine::Fields& f) {
    GenericTournamentIdParameters::fields(f);
    f("score", Score);
  }
};

struct GenericTournamentGetPastUnclaimedParameters {
  std::optional<std::string> Kind;
  void fields(engine::Fields& f) { f("kind", Kind); }
};

// The counterpart of GenericTournamentIdParameters for answers: the same single key, kept as a
// separate type so that what is sent and what is received can change independently.
struct GenericTournamentIdDTO {
  std::optional<std::string> FeatureId;
  void fields(engine::Fields& f) { f("featureId", FeatureId); }
};

// What the player's own entry has in both sets. It has no id and no owner, since those are added
// by the derived records, with a user and device in one and a profile in the other.
struct GenericTournamentBaseEntryDTO {
  std::optional<std::string> Type;
  engine::DateTime UpdatedAt;
  std::int32_t TournamentTier = 0;
  bool Presented = false;
  engine::DateTime CreatedAt;
  std::optional<std::string> FeatureId;
  std::int64_t TournamentId = 0;
  void fields(engine::Fields& f) {
    f("type", Type), f("updatedAt", UpdatedAt), f("tournamentTier", TournamentTier),
        f("presented", Presented), f("createdAt", CreatedAt), f("featureId", FeatureId),
        f("tournamentId", TournamentId);
  }
};

struct GenericTournamentPlayerEntryDTO : GenericTournamentBaseEntryDTO {
  std::optional<std::string> Id, User, Device;
  engine::Value Score;
  void fields(engine::Fields& f) {
    GenericTournamentBaseEntryDTO::fields(f);
    f("_id", Id), f("user", User), f("device", Device), f("score", Score);
  }
};

// An entry in the list of competitors. It does not derive from GenericTournamentBaseEntryDTO, so
// tier, dates and the presented flag are known only for the player's own entry.
struct GenericTournamentEntryDTO {
  std::optional<std::string> Id, User, Device;
  engine::Value Score;
  void fields(engine::Fields& f) { f("_id", Id), f("user", User), f("device", Device), f("score", Score); }
};

struct GenericTournamentCompetitorsDTO {
  std::optional<std::vector<GenericTournamentEntryDTO>> Entries;
  // Entries hold a user as a string only; the user records come in this separate list.
  std::optional<std::vector<BasicCloudUserDTO>> Users;
  void fields(engine::Fields& f) { f("entries", Entries), f("users", Users); }
};

struct GenericTournamentBaseResponseDTO : GenericTournamentIdDTO {
  std::optional<GenericTournamentPlayerEntryDTO> Entry;
  std::optional<GenericTournamentCompetitorsDTO> Competitors;
  void fields(engine::Fields& f) {
    GenericTournamentIdDTO::fields(f);
    f("entry", Entry), f("competitors", Competitors);
  }
};

// Reads five keys through three levels: featureId, then entry and competitors, then rawCompetitors
// and endAt.
struct GenericTournamentStatusResult : GenericTournamentBaseResponseDTO {
  std::optional<GenericTournamentCompetitorsDTO> RawCompetitors;
  std::int32_t EndAt = 0;
  void fields(engine::Fields& f) {
    GenericTournamentBaseResponseDTO::fields(f);
    f("rawCompetitors", RawCompetitors), f("endAt", EndAt);
  }
};

struct GenericTournamentPresentResult : GenericTournamentBaseResponseDTO {
  enum class PresentResultEnum : std::int32_t {
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2
  };
  // The empty braces give 0, which is TournamentActive and not Unknown, so a result that was never
  // filled looks like an active tournament.
  PresentResultEnum PresentResult{};
  void fields(engine::Fields& f) {
    GenericTournamentBaseResponseDTO::fields(f);
    f("presentResult", PresentResult);
  }
};
using GenericTournamentPresentResultPresentResultEnum = GenericTournamentPresentResult::PresentResultEnum;
// Repeats the enumerators by name through the alias above. One that is added to the enum must be
// added to this list as well.
ENUM(GenericTournamentPresentResultPresentResultEnum, Unknown, NoValidEntry, TournamentActive, Presented,
     PreviouslyPresented)

struct GenericTournamentProfilePlayerEntryDTO : GenericTournamentBaseEntryDTO {
  std::optional<std::string> Id, Profile;
  engine::Value Score;
  void fields(engine::Fields& f) {
    GenericTournamentBaseEntryDTO::fields(f);
    f("_id", Id), f("profile", Profile), f("score", Score);
  }
};

struct GenericTournamentProfileEntryDTO {
  std::optional<std::string> Id, Profile;
  engine::Value Score;
  void fields(engine::Fields& f) { f("_id", Id), f("profile", Profile), f("score", Score); }
};

// Uses ProfileDTO from Profiles.h, so a key added to public profiles is read here too.
struct GenericTournamentProfileCompetitorsDTO {
  std::optional<std::vector<GenericTournamentProfileEntryDTO>> Entries;
  std::optional<std::vector<ProfileDTO>> Profiles;
  void fields(engine::Fields& f) { f("entries", Entries), f("profiles", Profiles); }
};

struct GenericTournamentProfileBaseResponseDTO : GenericTournamentIdDTO {
  std::optional<GenericTournamentProfilePlayerEntryDTO> Entry;
  std::optional<GenericTournamentProfileCompetitorsDTO> Competitors;
  void fields(engine::Fields& f) {
    GenericTournamentIdDTO::fields(f);
    f("entry", Entry), f("competitors", Competitors);
  }
};

// Mirrors GenericTournamentStatusResult with the same five keys, but entry, competitors and
// rawCompetitors hold the profile records.
struct GenericTournamentProfileStatusResult : GenericTournamentProfileBaseResponseDTO {
  std::optional<GenericTournamentProfileCompetitorsDTO> RawCompetitors;
  std::int32_t EndAt = 0;
  void fields(engine::Fields& f) {
    GenericTournamentProfileBaseResponseDTO::fields(f);
    f("rawCompetitors", RawCompetitors), f("endAt", EndAt);
  }
};

struct GenericTournamentProfilePresentResult : GenericTournamentProfileBaseResponseDTO {
  // A separate type from the enum of GenericTournamentPresentResult, though names and numbers
  // agree; a new value has to be added to both.
  enum class PresentResultEnum : std::int32_t {
    Unknown = -2,
    NoValidEntry = -1,
    TournamentActive = 0,
    Presented = 1,
    PreviouslyPresented = 2
  };
  // Starts as TournamentActive, the enumerator with value 0.
  PresentResultEnum PresentResult{};
  void fields(engine::Fields& f) {
    GenericTournamentProfileBaseResponseDTO::fields(f);
    f("presentResult", PresentResult);
  }
};
using GenericTournamentProfilePresentResultPresentResultEnum =
    GenericTournamentProfilePresentResult::PresentResultEnum;
ENUM(GenericTournamentProfilePresentResultPresentResultEnum, Unknown, NoValidEntry, TournamentActive,
     Presented, PreviouslyPresented)

}  // namespace QuellarModules::QuellarCloud::Api
