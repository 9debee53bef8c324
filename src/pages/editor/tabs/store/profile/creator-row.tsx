/*
 * Draws a creator's icon and name with a button that opens the profile, handing `from` to
 * openProfile, which sets by it where the way back and a finished save lead.
 */
import type { CreatorProfile } from '../../../../../rules/editor/store-records.ts';
import { Button } from '../../../ui/index.ts';
import { CreatorIcon } from '../parts.tsx';
import { openProfile } from './profile.ts';

/** The streamer as a creator, and the way to change that. */
export function CreatorRow({ profile, from }: { profile: CreatorProfile; from: 'list' | 'sell' }) {
  return (
    <div class="store-me">
      <CreatorIcon logo={profile.logo} name={profile.name} />
      <strong data-no-i18n>{profile.name}</strong>
      <Button dense kind="quiet" onPress={() => openProfile(from)}>
        プロフィール
      </Button>
    </div>
  );
}
