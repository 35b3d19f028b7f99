/*
 * Checks the names, roles and pictures that member records derive from the fields they were cast
 * from.
 */
import { expect, test } from 'vitest';
import { QZ_ChatMember, QZ_Collaborator, QZ_TeamMember } from './members.ts';
import { supportAccount } from './people.ts';

// A name of blanks counts as none, so the part before the "@" is shown; roles match by exact case,
// so "editor" falls to "Owner".
test.each([
  { member: { userid: 'ann@example.com', name: 'Ann', type: 'Editor' }, shown: ['Ann', 'Editor'] },
  { member: { userid: 'ann@example.com', name: '  ', type: 'editor' }, shown: ['ann', 'Owner'] },
  { member: { userid: 'ann' }, shown: ['ann', 'Owner'] },
])('$member is shown as $shown', ({ member, shown }) => {
  const { displayName, memberType } = new QZ_Collaborator().cast(member);
  expect([displayName, memberType]).toEqual(shown);
});

// `id` and `online` are `own` fields, which `cast` skips, so both keep their first values.
test('a chat member keeps its own id and state', () => {
  expect(new QZ_ChatMember().cast({ id: '7', userid: 'ann', online: true })).toMatchObject({ id: null, userid: 'ann', online: false });
});

// Only the team record goes through `avatarURL`, which swaps the address.
test('the account of the service shows a placeholder in the team, not in a project', () => {
  const member = { userid: supportAccount };
  expect(new QZ_TeamMember().cast(member).profileImage).toMatch(/imageSize=48&email=dummyqz$/);
  expect(new QZ_Collaborator().cast(member).profileImage).toMatch(/imageSize=64&email=support@/);
});
