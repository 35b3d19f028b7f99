/*
 * Holds the contacts of the user's company in memory and keeps them in step with the service.
 * Listing replaces them as a whole, while adding and deleting change the array only after the
 * service call has returned, with no reload. The check for duplicates reads this array, so it
 * knows just the contacts that are loaded.
 */
import { QZ_TeamManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_TeamMember } from '#common/records/members.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { isValidEmailAddress } from '#common/utils/text.ts';
import { matchesSearch } from '#contract/search.ts';

/** The contacts of the user's company. Its operations reject with what the user should read. */
export class TeamController {
  /** The newest first. */
  teamMembers: QZ_TeamMember[] = [];

  async list(): Promise<void> {
    const answer = await QZ_TeamManager.list(QZ_UserSession.getUser().company);
    // Without an answer the contacts from before stay.
    if (answer) this.teamMembers = answer.map((member) => new QZ_TeamMember().cast(member));
  }

  IsExist(address: string): boolean {
    return this.teamMembers.some(({ userid }) => userid?.toLowerCase() === address.toLowerCase());
  }

  /** The members whose address or name holds the text. */
  filter(text: string): QZ_TeamMember[] {
    const term = text.trim();
    return this.teamMembers.filter(({ userid, name }) => userid && [userid, name].some((each) => matchesSearch(each, term)));
  }

  async addNewMember(text: string): Promise<void> {
    const userid = text.trim().toLowerCase();
    if (QZ_UserSession.isUser(userid)) throw new Error('You cannot share it with yourself');
    // Blank input ends quietly, before the address check could complain about it.
    if (!userid) return;
    if (!isValidEmailAddress(userid)) throw new Error('Invalid email');
    if (this.IsExist(userid)) throw new Error('User already exists');
    const user = QZ_UserSession.getUser();
    const member = Object.assign(new QZ_TeamMember(), { id: guidGenerator(), userid });
    if ((await QZ_TeamManager.addMember(user.company, member, user)) !== 'success') throw new Error('Some error occurred');
    this.teamMembers.unshift(member);
  }

  async deleteMember(userid: string): Promise<void> {
    await QZ_TeamManager.deleteMember(QZ_UserSession.getUser(), userid);
    // This compares exactly, unlike `IsExist`, so pass the address as the contact holds it. The
    // array is replaced, not changed in place.
    this.teamMembers = this.teamMembers.filter((member) => member.userid !== userid);
  }
}
