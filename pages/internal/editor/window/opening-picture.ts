import { render } from 'lit';
import { startingMark } from '#common/logo.ts';
import { endStartingMark } from '#subjects/public-page.ts';

/** The spinner comes when the way takes longer than this, in milliseconds. */
const shortWay = 250;

const ended = new AbortController();

/** The next page of this window may begin with a picture of this one. Call it right before going there. */
export function leavePicture(): void {
  agree();
}

/**
 * Shows the window as the page before has left it until `endPicture()`, but not for long, and not for whoever presses something.
 * Call it before this page has painted anything.
 */
export function beginWithPicture(): void {
  const { signal } = ended;
  const spinner = Object.assign(document.createElement('i'), { className: 'qz-spinner editor-opening' });
  spinner.style.animationDelay = `0s, ${shortWay - performance.now()}ms`;
  const style = agree();
  document.body.append(spinner);
  signal.addEventListener('abort', () => spinner.remove());
  const follow = ({ viewTransition }: PageRevealEvent) => {
    const skip = () => viewTransition?.skipTransition();
    if (signal.aborted) skip();
    else signal.addEventListener('abort', skip);
    viewTransition?.ready.catch(() => {});
    // Taken back earlier, the agreement would end the picture with an error.
    void (viewTransition?.finished ?? Promise.resolve())
      .catch(() => {})
      .then(endPicture)
      .then(() => style.remove());
  };
  addEventListener('pagereveal', follow, { once: true });
  for (const type of ['pointerdown', 'keydown', 'wheel']) addEventListener(type, endPicture, { capture: true, signal });
}

/** Covers the window with the starting mark until `endPicture()`, where no project was open before: nobody sees how it is put together. */
export function beginWithMark(): void {
  const cover = Object.assign(document.createElement('div'), { className: 'qz-starting' });
  render(startingMark, cover);
  document.body.append(cover);
  ended.signal.addEventListener('abort', () => cover.remove());
}

/** The page of a public link comes with the mark, which shows while the code is on its way. */
export function goOnWithMark(): void {
  ended.signal.addEventListener('abort', () => endStartingMark());
}

/** The window is whole, and shows with the next frame. */
export const endPicture = (): void => ended.abort();

/** Both pages have to. */
function agree(): HTMLElement {
  const style = Object.assign(document.createElement('style'), { textContent: '@view-transition { navigation: auto }' });
  document.head.append(style);
  // The browser learns it with the styles. On a busy machine the next frame, which brings them, would be too late.
  void getComputedStyle(document.documentElement).opacity;
  return style;
}
