import { nothing } from 'lit';
import { avatars } from '../../common/widgets/avatar.ts';
import type { EditorController } from '../EditorController.ts';

/** Who works on the project; nobody beside its owner is no group to show. */
export function members({ projectObj }: EditorController): unknown {
  const people = projectObj?.collaborators ?? [];
  return people.length > 1 ? avatars(people.map(({ userid, name }) => ({ id: userid, name: name || userid }))) : nothing;
}
