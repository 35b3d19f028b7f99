import { nothing } from 'lit';
import { avatars } from '../../common/widgets/avatar.ts';
import type { EditorController } from '../EditorController.ts';

/** The members who are here now; the user alone is no group to show. */
export function members(_editor: EditorController): unknown {
  const { rtc } = qz_main;
  const people = rtc?.isInStep ? rtc.memberCollection.data.filter(({ online }) => online) : [];
  return people.length > 1
    ? avatars(people.map(({ userid, uname, profileImage }) => ({ id: userid, name: uname, picture: profileImage })))
    : nothing;
}
