import type { AppWindow } from '../shell/app-window.ts';
import { listenForRedirect, type RedirectListener } from './listen-for-redirect.ts';

const longestWait = 10 * 60_000;

interface Waiting {
  readonly listener: RedirectListener;
  readonly end: AbortController;
}

const waiting = new Map<string, Waiting>();

/** Answers the address to which the user's own browser returns after a sign-in with this `state`. No other browser reaches it. */
export async function awaitBrowser(window: AppWindow, state: string): Promise<string> {
  const end = new AbortController();
  const listener = await listenForRedirect('http://127.0.0.1/signedin', state, end.signal);
  const stop = () => end.abort();
  const timer = setTimeout(stop, longestWait).unref();
  window.once('closed', stop);
  end.signal.addEventListener('abort', () => {
    clearTimeout(timer);
    window.off('closed', stop);
    listener.close();
    waiting.delete(state);
  });
  waiting.set(state, { listener, end });
  return `${listener.address}?${new URLSearchParams({ state })}`;
}

/** Waits for the user's browser, and answers the address with which it came back; undefined when the sign-in was given up. */
export async function browserCameBack(window: AppWindow, state: string): Promise<string | undefined> {
  const { listener, end } = waiting.get(state) ?? {};
  const address = await listener?.response;
  end?.abort();
  if (address) await window.focus();
  return address?.href;
}

export const forgetBrowser = (state: string): void => waiting.get(state)?.end.abort();
