import { readStored, writeStored } from '#common/utils/storage.ts';

const key = 'qzWSHandoff';

/** What a page leaves for the next one of its window: the project to come, the one before, and the sidebar as it stands. */
interface Handoff {
  id: string;
  from: string | null;
  html: string;
  scroll: number;
}

let taken: Handoff | undefined;

export function writeHandoff(id: string, from: string | null): void {
  const element = document.getElementById('qzWSSidebar');
  const handoff: Handoff = { id, from, html: element?.outerHTML ?? '', scroll: element?.querySelector('.qzWSBody')?.scrollTop ?? 0 };
  writeStored(key, handoff, 'sessionStorage');
}

/** Shows a copy of the sidebar of the page before, so that the board need not wait for the sidebar's code. False without one. */
export function paintHandoff(): boolean {
  const handoff = readStored<Handoff>(key, 'sessionStorage');
  writeStored(key, null, 'sessionStorage');
  if (!handoff?.html || handoff.id !== new URLSearchParams(location.search).get('project')) return false;
  taken = handoff;
  document.body.insertAdjacentHTML('afterbegin', handoff.html);
  const copy = document.body.firstElementChild as HTMLElement;
  copy.inert = true;
  qz_main.PRIVATEONLY = copy.querySelector('[data-gid="private"][aria-current]') !== null;
  // With the next frame: now the browser would lay out the window that is still to be filled.
  if (handoff.scroll) requestAnimationFrame(() => copy.querySelector('.qzWSBody')?.scrollTo(0, handoff.scroll));
  return true;
}

/** The board that the window had before this page's, if a switch has led here. */
export const cameFrom = (): string | null => (taken && taken.from !== taken.id ? taken.from : null);
