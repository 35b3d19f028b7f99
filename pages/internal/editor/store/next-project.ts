import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { Unanswered } from '#common/remote.ts';
import { takeStoredText, writeStoredText } from '#common/utils/storage.ts';
import type { OpenProjectRecord } from '#contract/records/ProjectRecord.ts';
import { decodeValue, encodeValue } from '#contract/remote-call.ts';
import { hasProjectDrafts } from './Drafts.ts';
import { firstViewport } from './last-view.ts';

/** The answers about a project that a page gives the next one of its window, which then need not ask for them. */
export interface NextProject {
  /** The user with whose rights it was asked for. */
  readonly username: string;
  readonly project: OpenProjectRecord;
  /** Whether an earlier window has left unsaved work of it on this machine. */
  readonly hasDrafts: boolean;
  /** When it was asked for, in milliseconds. */
  readonly asked: number;
  /** The kinds of the components that the page begins with. */
  readonly kinds: readonly string[];
}

const key = 'qzNextProject';

/** The longest project that is handed over, in characters: writing a larger one would take longer than asking again. */
const mostText = 500_000;

/** The room tells what has changed since, but not who may no longer come. */
const longestAge = 10_000;

/** How long it takes the next page to begin, in milliseconds. */
const longestWait = 100;

let next: { readonly id: string; readonly asked: number; readonly text: Promise<string>; isAnswered?: boolean } | undefined;

/** Asks for a project that the window is about to show, with this page or the first. The user may still stay here: then nobody has noticed. */
export function askForNext(company: string, id: string, pageId: string): void {
  const asked = Date.now();
  const asking: typeof next = { id, asked, text: ask(company, id, pageId, asked) };
  // The next page asks by itself, and tells the reason.
  asking.text.then(
    (text) => {
      asking.isAnswered = text !== '';
    },
    () => {},
  );
  next = asking;
}

/** Whether the answer about the next project is there, so that its page need not ask for it. */
export const isAnswered = (id: string): boolean => isAskedFor(id) && next?.isAnswered === true;

export const isAskedFor = (id: string): boolean => next?.id === id && isFresh(next);

/**
 * Resolves when the next project is answered for, or as soon as its page could as well ask by itself. Says why the service refuses the
 * project.
 */
export async function whenAnswered(id: string): Promise<string> {
  if (next?.id !== id) return '';
  const refusal = next.text.then(
    () => '',
    (error: Error) => (error instanceof Unanswered ? '' : error.message),
  );
  const isLate = new Promise<string>((resolve) => setTimeout(() => resolve(''), longestWait));
  const reason = await Promise.race([refusal, isLate]);
  // After a refusal the next try asks again.
  if (reason) next = undefined;
  return reason;
}

/** Forgets what was asked for the next page, as it no longer holds. */
export function forgetNext(id: string): void {
  if (next?.id === id) next = undefined;
}

/** The window goes there. An answer that comes while the next page is on its way is in time too. */
export function giveNext(id: string): void {
  if (next?.id !== id) return;
  next.text.then(
    (text) => writeStoredText(key, text, 'sessionStorage'),
    () => {},
  );
}

/** Takes what the page before has left for this project, once. */
export function takeNext(id: string): NextProject | undefined {
  const text = takeStoredText(key);
  const given = text ? (decodeValue(text) as NextProject) : undefined;
  return given?.project.id === id && given.username === QZ_UserSession.getUser().username && isFresh(given) ? given : undefined;
}

/** The tags of components stand in the text as they are, but for their quotes; that of a page is of the same name. */
const kindsIn = (text: string) => [...new Set(Array.from(text.matchAll(/<component type=\W*(?!Page\b)(\w+)/g), ([, kind = '']) => kind))];

const isFresh = ({ asked }: Pick<NextProject, 'asked'>) => Date.now() - asked < longestAge;

async function ask(company: string, id: string, pageId: string, asked: number): Promise<string> {
  const { username } = QZ_UserSession.getUser();
  const [project, isLeft] = await Promise.all([
    QZ_ProjectManager.getProjectInfoData(company, id, pageId, true, firstViewport(id, pageId), true),
    hasProjectDrafts(id).catch(() => true),
  ]);
  // `unsaved` comes with numbered edits. Without these nobody could tell the next page what it has missed.
  const text = project.unsaved ? encodeValue(project) : '';
  if (!text || text.length > mostText) return '';
  return encodeValue({ username, project, hasDrafts: isLeft, asked, kinds: kindsIn(text) } satisfies NextProject);
}
