import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { WhatsNewEntry, WhatsNewRecord } from '#contract/records/LandingRecord.ts';

/** What was there before the user's account is no news to them. */
export function isNew({ day }: WhatsNewEntry, { since }: WhatsNewRecord): boolean {
  const joined = QZ_UserSession.getUser().createDate?.toISOString().slice(0, 10) ?? '';
  return day > since && day > joined;
}
