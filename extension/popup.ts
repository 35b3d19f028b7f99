/*
 * Draws the popup from one state object and turns clicks into requests to the background. Every
 * change goes through show, which merges it into the state and renders anew, except for typed
 * text, which is only noted. On opening it asks for the state once; from then on each answer
 * replaces what is known. Without a connected box it shows the form for a key, otherwise the
 * tools.
 */
import { html, nothing, render } from 'lit';
import { icon } from '#common/icons.ts';
import type { ExtensionState } from './background.ts';
import { connectBox, disconnect, openBoard, readKey } from './box.ts';
import { type Request, sendRequest } from './requests.ts';

// What the browser's button opens.

const state: { now?: ExtensionState; busy: string; problem: string; words: string; key: string } = {
  busy: '',
  problem: '',
  words: '',
  key: '',
};

await work('Asking Quazel', { take: 'state' });

/**
 * Failures end here as a shown problem and the answer false, so callers need no catch. The state
 * known before stays as it was.
 */
async function work(busy: string, request: Request): Promise<boolean> {
  show({ busy, problem: '' });
  try {
    show({ now: await sendRequest<ExtensionState>(request), busy: '' });
    return true;
  } catch (error) {
    show({ busy: '', problem: (error as Error).message });
    return false;
  }
}

async function take(what: 'page' | 'part' | 'recording'): Promise<void> {
  const [tab] = await chrome.tabs.query({ active: true, lastFocusedWindow: true });
  if (tab?.id === undefined) return;
  const request = { take: what, tabId: tab.id, words: state.words };
  // The user goes on in the page.
  if (what === 'part') {
    // Nobody is left to show the outcome, so a failure is dropped here; the background marks it on
    // the badge. The short wait lets the message leave before the window closes.
    void sendRequest(request).catch(() => {});
    setTimeout(close, 100);
    return;
  }
  const isTaken = await work(what === 'page' ? 'Taking the page' : 'Starting', request);
  // The note is cleared only after success, so that it is still there for another try.
  if (isTaken) show({ words: '' });
}

async function connectBrowser(event: Event): Promise<void> {
  event.preventDefault();
  const connection = readKey(state.key);
  if (!connection) return show({ problem: 'This is no key of Quazel.' });
  // A service on another machine has to be allowed by the user.
  const { protocol, hostname } = new URL(connection.service);
  if (!(await chrome.permissions.request({ origins: [`${protocol}//${hostname}/*`] }))) return;
  try {
    // The connection is stored only once the service has answered, so a key it refuses leaves the
    // form open with the problem.
    show({ now: { box: await connectBox(connection), isRecording: false }, problem: '', key: '' });
  } catch (error) {
    show({ problem: (error as Error).message });
  }
}

async function leave(): Promise<void> {
  await disconnect();
  show({ now: { box: undefined, isRecording: false }, problem: '' });
}

/**
 * Only the fields named in the change are replaced, so a caller must pass an empty text to clear
 * busy or problem.
 */
function show(change: Partial<typeof state>): void {
  Object.assign(state, change);
  const { busy, problem, now } = state;
  render(
    html`<main class="popup">
      ${busy ? html`<div class="qz-line" role="status"><i class="qz-spinner"></i><span class="qz-quiet">${busy}</span></div>` : now?.box ? tools(now) : keyForm()}
      ${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}
    </main>`,
    document.body,
  );
}

/**
 * The clip in `recorded` comes only with the answer that ended a recording, so its button is gone
 * after the next answer.
 */
function tools({ box, isRecording, recorded }: ExtensionState): unknown {
  // Noted without rendering, since the field already shows what was typed. The state carries the
  // text through later renders and into the request.
  const write = ({ currentTarget }: Event) => Object.assign(state, { words: (currentTarget as HTMLTextAreaElement).value });
  const end = html`<button class="qz-btn is-main" @click=${() => work('Sending the recording', { take: 'end-recording' })}>Stop and keep the recording</button>`;
  const entry = (what: 'page' | 'part' | 'recording', name: 'file-text' | 'crop' | 'video', label: string, hint: string) =>
    html`<button class="qz-entry" @click=${() => take(what)}>${icon(name, 'large')}<span><b>${label}</b><small>${hint}</small></span></button>`;
  const takes = html`<textarea class="qz-field" rows="2" aria-label="Note" placeholder="A note to go with it" .value=${state.words} @input=${write}></textarea>
    <div class="popup-takes">
      ${entry('page', 'file-text', 'This page', 'As a screen, a mood board or a text')}
      ${entry('part', 'crop', 'A part of it', 'Click something, or drag around it')}
      ${entry('recording', 'video', 'A recording', 'What happens in this tab')}
    </div>`;
  const { count = 0, board } = box ?? {};
  return html`${isRecording ? end : takes}
    <p class="qz-quiet" role="status">${count === 1 ? '1 clip waits' : `${count} clips wait`} in Quazel.</p>
    ${board?.title && recorded ? html`<button class="qz-btn" @click=${() => openBoard(recorded)}><span class="qz-clip">Edit the recording in “${board.title}”</span></button>` : nothing}
    ${board?.title && count > 0 ? html`<button class="qz-btn" @click=${() => openBoard()}><span class="qz-clip">Take to “${board.title}”</span></button>` : nothing}
    <button class="qz-btn is-plain" @click=${leave}>Disconnect</button>`;
}

function keyForm(): unknown {
  const write = ({ currentTarget }: Event) => Object.assign(state, { key: (currentTarget as HTMLInputElement).value });
  return html`<form class="popup" @submit=${connectBrowser}>
    <strong>Take clips to Quazel</strong>
    <p class="qz-quiet">In Quazel, open the account settings, “Connected apps”, and choose “Connect a browser”. Paste the key here.</p>
    <input class="qz-field" aria-label="Key" placeholder="Key" autofocus required .value=${state.key} @input=${write} />
    <button class="qz-btn is-main">Connect</button>
  </form>`;
}
