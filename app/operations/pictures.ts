import { setTimeout as wait } from 'node:timers/promises';
import type { PictureOperations, PictureRequest } from '#contract/main/pictures.ts';
import { signedInUser } from '../login/login.ts';
import type { AppWindow } from '../shell/app-window.ts';
import type { Shell } from '../shell/shell.ts';
import type { Implementation } from './asker.ts';

/**
 * How long pictures wait, in milliseconds: a user who leaves a project wants the next window, which would open half as fast beside one that
 * draws.
 */
const calmTime = 3000;
/** How long the hidden window waits for another request. */
const idleTime = 60_000;
/** A window that takes longer for one request hangs. */
const longest = 60_000;
/** How many pages are drawn in one go: so a large project is not taken for a hang, and keeps no other one waiting. */
const mostPages = 20;

/** One request for each project, the oldest first, with the name of who has asked. */
const waiting = new Map<string, PictureRequest & { readonly user: string | undefined }>();
let renderWindow: Promise<AppWindow> | undefined;
/** Gives a request to the window that waits for one. */
let give: ((request?: PictureRequest) => void) | undefined;
/** Runs while pictures wait for `start`. */
let calm: NodeJS.Timeout | undefined;
let start = () => {};
/** Runs while the window works on a request. */
let work: NodeJS.Timeout | undefined;

/** One hidden window takes all pictures, one after another. */
export const pictureOperations: Implementation<PictureOperations> = {
  requestPictures({ shell }, request) {
    const pages = waiting.get(request.project)?.pages ?? [];
    waiting.set(request.project, { ...request, pages: [...new Set([...pages, ...request.pages])], user: signedInUser?.username });
    start = () => {
      clearTimeout(calm);
      calm = undefined;
      dropOthers();
      if (waiting.size === 0) return;
      if (give) give(takeNext());
      else openRenderWindow(shell);
    };
    calm ??= setTimeout(() => start(), calmTime);
  },
  nextPictureRequest() {
    endWork();
    return takeNext() ?? waitForNext();
  },
  reportPictures: ({ shell }, taken) => shell.bridge.tell('pictures-taken', taken),
};

/** Takes the pictures that are still waiting when the application ends, unless that takes long. */
export async function finishPictures(): Promise<void> {
  start();
  for (let checks = 0; checks < 60 && (work || waiting.size > 0); checks++) await wait(50);
}

/** Whoever has signed out can store no pictures, nor may the next user for them. */
function dropOthers(): void {
  for (const [project, { user }] of waiting) if (user !== signedInUser?.username) waiting.delete(project);
}

function takeNext(): PictureRequest | undefined {
  dropOthers();
  const [next] = waiting.values();
  if (!next) return undefined;
  waiting.delete(next.project);
  if (next.pages.length > mostPages) waiting.set(next.project, { ...next, pages: next.pages.slice(mostPages) });
  work = setTimeout(async () => (await renderWindow)?.destroy(), longest).unref();
  return { ...next, pages: next.pages.slice(0, mostPages) };
}

function endWork(): void {
  clearTimeout(work);
  work = undefined;
}

function waitForNext(): Promise<PictureRequest | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => give?.(), idleTime).unref();
    give = (request) => {
      clearTimeout(timer);
      give = undefined;
      resolve(request);
    };
  });
}

/** What is still asked for when the window ends, however it does, gets a new one. */
function openRenderWindow(shell: Shell): void {
  if (renderWindow) return;
  renderWindow = shell.openWindow('render.html', { hidden: true });
  const forget = () => {
    renderWindow = give = undefined;
    endWork();
  };
  renderWindow.then(
    (window) =>
      window.once('closed', () => {
        forget();
        if (waiting.size > 0) openRenderWindow(shell);
      }),
    (error) => {
      forget();
      console.error(error);
    },
  );
}
