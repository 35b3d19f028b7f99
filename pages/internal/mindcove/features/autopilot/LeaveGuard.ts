import { shell } from '#common/shell.ts';
import { closest } from './perception/telling.ts';

/** A way out of the project that a step would have taken. */
export interface Leaving {
  readonly url: string;
  readonly newTab: boolean;
  /** Goes there after all. */
  go(): unknown;
}

/** The calls that show something outside this window. */
const ways = ['openInSystemBrowser', 'openWindow', 'showMainWindow', 'focusWindow'] as const;

/** Keeps the window in its project while the autopilot works; the user's own hand leads wherever it does otherwise. */
export function guardProject(isUserDriving: () => boolean, block: (leaving: Leaving) => void, lifetime: AbortSignal): void {
  const { open } = window;
  const guarded = (...given: Parameters<typeof open>) => {
    if (isUserDriving()) return open.apply(window, given);
    const url = String(given[0] ?? '');
    block({ url, newTab: true, go: () => open.call(window, url, '_blank', 'noopener') });
    return null;
  };
  window.open = guarded;
  const operations = shell as unknown as Record<string, (...given: unknown[]) => Promise<unknown>>;
  const own = ways.map((way) => [way, operations[way]] as const);
  for (const [way, operation] of own) {
    operations[way] = (...given) => {
      if (isUserDriving()) return operation?.(...given) ?? Promise.resolve();
      return new Promise((resolve, reject) => {
        const url = typeof given[0] === 'string' ? given[0] : '';
        let isTaken = false;
        const go = () => {
          isTaken = true;
          return operation?.(...given).then(resolve, reject);
        };
        block({ url, newTab: true, go });
        // When the user takes over, the way out goes on right after the end of the run; otherwise it was given up.
        const giveUp = () => isTaken || reject(new DOMException('The way out was not taken', 'AbortError'));
        lifetime.addEventListener('abort', () => setTimeout(giveUp));
      });
    };
  }
  // This function covers the page before that goes, so it is guarded as a whole.
  const { derezBarController: bar } = qz_main;
  const leave = bar?.leaveFor;
  if (bar && leave) {
    bar.leaveFor = (...given) => {
      if (isUserDriving()) return leave.apply(bar, given);
      block({ url: '', newTab: false, go: () => leave.apply(bar, given) });
      return Promise.resolve(false);
    };
  }
  lifetime.addEventListener('abort', () => {
    if (bar) Reflect.deleteProperty(bar, 'leaveFor');
    if (window.open === guarded) window.open = open;
    for (const [way, operation] of own) if (operation) operations[way] = operation;
  });

  const follow = (event: NavigateEvent) => {
    const { destination, hashChange, downloadRequest, cancelable } = event;
    if (hashChange || downloadRequest !== null || destination.sameDocument || !cancelable || isUserDriving()) return;
    event.preventDefault();
    block({ url: destination.url, newTab: false, go: () => location.assign(destination.url) });
  };
  navigation.addEventListener('navigate', follow, { signal: lifetime });
  // A link into a new tab is no navigation of this page.
  const click = (event: MouseEvent) => {
    const link = event.composedPath().find((one) => one instanceof Element && one.matches('a[href][target]')) as
      | HTMLAnchorElement
      | undefined;
    if (!link || link.target === '_self' || event.isTrusted || event.defaultPrevented || closest(link, '[download]')) return;
    event.preventDefault();
    block({ url: link.href, newTab: true, go: () => open.call(window, link.href, '_blank', 'noopener') });
  };
  addEventListener('click', click, { signal: lifetime });
}
