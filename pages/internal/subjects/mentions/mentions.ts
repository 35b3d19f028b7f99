import { html } from 'lit';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { matchesSearch } from '#contract/search.ts';

/** A person who can be mentioned with "@" and a token. */
export interface Candidate {
  /** The user name in lower case. */
  readonly email: string;
  readonly name: string;
  readonly token: string;
  readonly online: boolean;
}

interface Member {
  readonly userid: string;
  readonly uname?: string;
  readonly name?: string;
  readonly online: boolean;
}

/** The assistant, whom a chat offers like a member. */
export const veka: Candidate = { email: 'halvoro', name: 'Veka', token: 'veka', online: true };

const endings = String.raw`\s@<>,;:!?()\[\]{}"'\x60`;
/** Full stops and hyphens at its end belong to the sentence. */
const mention = new RegExp(`(?<=^|\\s)(@[^${endings}]*[^${endings}.-])`);

export const mentionTokenText = (text: string): string => text.replace(new RegExp(`[${endings}]`, 'g'), '').replace(/[.-]+$/, '');

/** The token is the first name; where that is shared the whole name, and where that is too the address. */
export function mentionMembers(members: readonly Member[]): Candidate[] {
  const distinct = members.filter(({ userid }, index) => userid && members.findIndex((other) => isSame(other.userid, userid)) === index);
  const named = distinct.map(({ userid, uname, name: shown, online }) => {
    const [email, name] = [userid.toLowerCase(), (uname || shown || userid).trim()];
    const mailbox = mentionTokenText(email.split('@')[0] ?? '');
    const first = mentionTokenText(name.split(/[\s@]/)[0] ?? '') || mailbox;
    return { email, name, online, tokens: [first, mentionTokenText(name) || first, mailbox, mentionTokenText(email)] };
  });
  return named.map(({ tokens, ...member }) => {
    const isOwn = (token: string, level: number) => named.every((other) => other.tokens === tokens || !isSame(other.tokens[level], token));
    return { ...member, token: tokens.find(isOwn) ?? '' };
  });
}

/** The others whom a text mentions, ten at most. */
export function findMentions(text: string, candidates: readonly Candidate[]): string[] {
  const found = splitMentions(text, candidates).map(({ member }) => member);
  return candidates.flatMap((each) => (found.includes(each) && !QZ_UserSession.isUser(each.email) ? each.email : [])).slice(0, 10);
}

/** The candidates for the mention that is being typed at the end of a text, and where that begins. */
export function offerFor(text: string, candidates: readonly Candidate[]): { start: number; items: Candidate[] } | undefined {
  const typed = /(?<=^|\s)@([^\s@]{0,30})$/.exec(text);
  const query = typed?.[1]?.toLowerCase() ?? '';
  const matches = ({ name, token, email }: Candidate) =>
    token.toLowerCase().startsWith(query) || (email !== veka.email && (matchesSearch(name, query) || email.startsWith(query)));
  const items = candidates.filter((each) => !QZ_UserSession.isUser(each.email) && matches(each));
  return typed && items.length > 0 ? { start: typed.index, items } : undefined;
}

/** A text for a template, with a chip for each mention of a member. */
export function decorateMentions(text: string, candidates: readonly Candidate[]): unknown[] {
  return splitMentions(text, candidates).map(({ piece, member }) =>
    member
      ? html`<span class="qzTeamChatMention ${member === veka ? 'qzVeka' : QZ_UserSession.isUser(member.email) ? 'qzMine' : ''}" title=${member.name}>${piece}</span>`
      : piece,
  );
}

const splitMentions = (text: string, candidates: readonly Candidate[]) =>
  text
    .split(mention)
    .map((piece, index) => ({ piece, member: index % 2 ? candidates.find(({ token }) => isSame(`@${token}`, piece)) : undefined }));

const isSame = (one = '', other = '') => one.toLowerCase() === other.toLowerCase();
