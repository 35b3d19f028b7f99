import { holdKeysFor } from '#common/utils/keys.ts';
import { farthestSecond } from '#common/utils/single-click.ts';
import { readStored, writeStored } from '#common/utils/storage.ts';
import type { LiveMeeting } from '#contract/rooms/meetings.ts';
import { placeNews } from './news/place-news.ts';
import type { PressedRow, RowPlace, RowPress } from './SidebarState.ts';

const key = 'qzWSHandoff';

/** What a page leaves for the next one of its window: the project to come, the one before, and the sidebar as it stands. */
interface Handoff {
  id: string;
  from: string | null;
  /** The key with which the page before could have been loaded again. */
  spareKey: string;
  html: string;
  scroll: number;
  pressed: PressedRow | null;
  /** Pressed when this way had begun: the next page goes on there. */
  instead: RowPlace | null;
  /** The press is heard, and its release is for the next page. */
  isDown: boolean;
  /** The card with the news, while that is open. */
  news: string;
  /** The meetings above the lists: the next page is told of them only once it has joined its room. */
  meetings: LiveMeeting[];
}

/** The longest time between two presses, in milliseconds, that makes a double click, as for the system. */
export const latestSecond = 500;

/** The width of a button in a row, in pixels. */
const buttonWidth = 24;

let taken: Handoff | undefined;
let isDown = false;
/** Pressed before any script had run: nothing in the page has taken it, also where the sidebar itself is there by now. */
let unheard: PointerEvent | undefined;
let news: HTMLElement | null = null;

export function writeHandoff(
  id: string,
  from: string | null,
  { pressed = null, instead = null, meetings = [] }: Partial<Handoff> = {},
): void {
  const element = document.getElementById('qzWSSidebar');
  const scroll = element?.querySelector('.qzWSBody')?.scrollTop ?? 0;
  const [html, news] = [element, document.getElementById('qzWhatsNew')].map((each) => each?.outerHTML ?? '') as [string, string];
  const spareKey = new URLSearchParams(location.search).get('publicid') ?? '';
  const handoff: Handoff = { id, from, spareKey, html, scroll, pressed, instead, isDown, news, meetings };
  writeStored(key, handoff, 'sessionStorage');
}

/**
 * The areas in which a press opens a project or folds a group. The row's icon, which can be changed, and the buttons that show under the
 * pointer are not in them.
 */
const rowsInPlace = () =>
  [...document.querySelectorAll('#qzWSSidebar [data-gid] > :is(.qzWSItemTitle, .qzWSGroupTitle)')].map((title) => {
    const row = title.parentElement as HTMLElement;
    const { gid = '', id = '' } = row.dataset;
    const { top, bottom } = title.getBoundingClientRect();
    const { left } = (row.querySelector('.qzWSItemIconEdit') ? title : row).getBoundingClientRect();
    const right = row.getBoundingClientRect().right - row.querySelectorAll('.qzWSRowBtn').length * buttonWidth;
    return { gid, id, left, right, top, bottom };
  });

/** Shows a copy of the sidebar of the page before, so that the project need not wait for the sidebar's code. False without one. */
export function paintHandoff(): boolean {
  const handoff = readStored<Handoff>(key, 'sessionStorage');
  writeStored(key, null, 'sessionStorage');
  if (!handoff?.html || handoff.id !== new URLSearchParams(location.search).get('project')) return false;
  taken = handoff;
  document.body.insertAdjacentHTML('afterbegin', handoff.html);
  const copy = document.body.firstElementChild as HTMLElement;
  copy.inert = true;
  // A project that is just beginning has something else to say.
  if (!qz_main.NEWPROJECT) news = copyOf(handoff.news);
  qz_main.PRIVATEONLY = copy.querySelector('[data-gid="private"][aria-current]') !== null;
  // Scrolling waits for the next frame: now the browser would lay out the window that is still to be filled.
  requestAnimationFrame(() => {
    if (handoff.scroll) copy.querySelector('.qzWSBody')?.scrollTo(0, handoff.scroll);
  });
  return true;
}

/** The project that the window had before this page's, if a switch has led here. */
export const cameFrom = (): string | null => (taken && taken.from !== taken.id ? taken.from : null);

/** The key of the page before, once: nobody loads that page again. */
export function takeSpareKey(): string {
  const { spareKey = '' } = taken ?? {};
  if (taken) taken.spareKey = '';
  return spareKey;
}

/** The row that has led here. */
export const pressedBefore = (): PressedRow | null => taken?.pressed ?? null;

export const meetingsBefore = (): readonly LiveMeeting[] => taken?.meetings ?? [];

/** The row that was pressed too late for the page before. */
export const insteadOfThis = (): RowPlace | null => taken?.instead ?? null;

/**
 * Takes each press from now on, and the last one that came before any script had run. Nobody hears the one that comes while a page gives way
 * to the next, which then hears its release.
 */
export function followPresses(take: (event: PointerEvent) => void, signal: AbortSignal): void {
  isDown = !taken || taken.isDown;
  const isPress = ({ type }: PointerEvent) => {
    const isHeard = isDown;
    isDown = type === 'pointerdown';
    return isDown || !isHeard;
  };
  let early = globalThis.shellEarlyPresses?.filter(isPress).at(-1);
  unheard = early;
  // The project is painted first. What is typed meanwhile after a second press is for the name.
  const isTaken = new Promise((resolve) => requestAnimationFrame(() => resolve(early && take(early))));
  if (early && rowAgain(early)) void holdKeysFor(isTaken);
  const follow = (event: PointerEvent) => {
    if (!isPress(event)) return;
    early = undefined;
    take(event);
  };
  for (const type of ['pointerdown', 'pointerup', 'pointercancel'] as const) addEventListener(type, follow, { capture: true, signal });
}

/** Whether this press is the second of a double click. */
export const isSecondPress = (first: RowPress, { at, x, y }: RowPress): boolean =>
  at - first.at < latestSecond && Math.hypot(x - first.x, y - first.y) <= farthestSecond;

export const pressOf = ({ timeStamp, clientX, clientY }: PointerEvent): RowPress => ({
  at: performance.timeOrigin + timeStamp,
  x: clientX,
  y: clientY,
});

/**
 * The row that a press is for, where that cannot take it itself: the sidebar is a copy, the page is leaving, or it is the second one of a
 * double click, whose row has moved away with the page, as after a search.
 */
export function rowBeneath(event: PointerEvent): RowPlace | null {
  const { target, button } = event;
  const list = document.querySelector('#qzWSSidebar .qzWSBody');
  const isElsewhere = target instanceof Element && target.closest('dialog:not(#qzMainEditorLoader), [popover], input') !== null;
  if (!list || isElsewhere || button !== 0 || !isAt(event, list.getBoundingClientRect())) return null;
  const isCovered = event === unheard || qz_main.derezBarController?.isLeaving || document.querySelector('#qzWSSidebar[inert]') !== null;
  const first = rowAgain(event);
  const findPresent = () => rowsInPlace().find((row) => isAt(event, row));
  if (isCovered) return first ?? findPresent() ?? null;
  if (!first) return null;
  const present = findPresent();
  if (first.id === present?.id) return null;
  // What lies there by now takes neither focus nor click.
  event.preventDefault();
  list.setPointerCapture(event.pointerId);
  return first;
}

/** The row that has led here, if the pointer is still there and presses it again. */
function rowAgain(event: PointerEvent): RowPlace | undefined {
  const first = pressedBefore();
  return first && isSecondPress(first, pressOf(event)) ? first : undefined;
}

const isAt = (
  { clientX, clientY }: PointerEvent,
  { left, right, top, bottom }: Pick<DOMRect, 'left' | 'right' | 'top' | 'bottom'>,
): boolean => clientX >= left && clientX < right && clientY >= top && clientY < bottom;

/** The placeholder for the card with the news, from the page before, until the card itself is there again. */
export function newsBefore(): HTMLElement | null {
  if (news) queueMicrotask(placeNews);
  return news;
}

function copyOf(html: string): HTMLElement | null {
  const template = Object.assign(document.createElement('template'), { innerHTML: html });
  const copy = template.content.querySelector<HTMLElement>('*');
  if (copy) copy.inert = true;
  return copy;
}
