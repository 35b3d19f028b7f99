/*
 * Carries out what the popup asks for: takes a page, a part of it or a recording of a tab, and
 * answers with the state that the popup shows next. Page and part rely on scripts put into the
 * tab, which leave functions there that are then called by name; the finished clip is sent from
 * here. A recording runs in an offscreen document instead, and whether that document exists is how
 * the code tells that a recording is going on. The recorder reports its end in a message of its
 * own, for which a request to stop waits.
 */
import type { BoxState, ClippedPage, NewClip } from '#contract/clips.ts';
import { cutText } from '#contract/cut-text.ts';
import { findConnection, notConnected, readBoxState, sendClip } from './box.ts';
import type { CapturedPage, ShownPart } from './capture-page.ts';
import type { ChosenPart } from './choose-part.ts';
import { cropPicture, shoot, shootAll, thumbnailOf, toFile } from './pictures.ts';
import { answerMessages, type ClippedTab, type Request, sendRequest, type TabRecording } from './requests.ts';

const [green, red] = ['#006a4d', '#ba242b'];

/** What the popup shows. */
export interface ExtensionState {
  readonly box: BoxState | undefined;
  readonly isRecording: boolean;
  /** The clip that has just been recorded. */
  readonly recorded?: string | undefined;
}

// The state is read after the step, so the answer tells how things stand once it is done. A step
// that fails rejects the request without that read. A request for 'state' matches no step and only
// reads.
answerMessages<Request>('take', async (request): Promise<ExtensionState | undefined> => {
  if (request.take === 'page') await takePage(request.tabId, request.words);
  if (request.take === 'part') await takePart(request.tabId, request.words).catch(showFailure);
  if (request.take === 'recording') await startRecording(request.tabId, request.words);
  const recorded = request.take === 'end-recording' ? await endRecording() : undefined;
  return { box: await readBoxState(), isRecording: await chrome.offscreen.hasDocument(), recorded };
});

interface Ended {
  /** The problem, if there was one. */
  readonly ended: string;
  readonly clip: string;
}

/**
 * Settles the promise of the request that waits for the end. Until there has been such a request,
 * the badge alone tells of an end.
 */
let hearEnd: ((end: Ended) => void) | undefined;

/** The recorder has sent its clip, or could not. Its tab may have been closed. */
answerMessages<Ended>('ended', async (end) => {
  const { ended: problem } = end;
  // Closed before the waiting request goes on: that one asks hasDocument for its answer and would
  // otherwise still report a recording.
  await chrome.offscreen.closeDocument();
  await showBadge(problem ? '!' : '✓', problem ? red : green);
  hearEnd?.(end);
});

async function endRecording(): Promise<string | undefined> {
  if (!(await chrome.offscreen.hasDocument())) return undefined;
  // The promise stands before the message goes out, so an end that is reported at once is not
  // missed.
  const end = new Promise<Ended>((resolve) => {
    hearEnd = resolve;
  });
  await sendRequest({ record: 'end' });
  const { ended: problem, clip } = await end;
  if (problem) throw new Error(problem);
  return clip;
}

async function takePage(tabId: number, words: string): Promise<void> {
  const tab = await chrome.tabs.get(tabId);
  await inPage(tabId, 'capture-page.js');
  const captured = await run<CapturedPage>(tabId, 'capturePage');
  // A clip of a page is complete without a picture.
  const picture = await shootAll(tab.windowId, captured.height, (top) => run<ShownPart>(tabId, 'showPart', top)).catch(() => undefined);
  // Also reached when the pictures failed, since that failure became undefined above. Without this
  // step the page would stay scrolled, with its fixed elements hidden.
  await run(tabId, 'showAsBefore');
  const clip = {
    ...about(tab, words),
    kind: 'clip:page',
    w: captured.width,
    h: captured.height,
    thumb: picture ? await thumbnailOf(picture) : '',
  } as const;
  await sendClip(clip, {
    html: factsOf(clip, captured.pagedata),
    paint: new Blob([JSON.stringify(captured.paint)]),
    image: picture && (await toFile(picture)),
  });
  await showBadge('✓');
}

async function takePart(tabId: number, words: string): Promise<void> {
  const tab = await chrome.tabs.get(tabId);
  await inPage(tabId, 'choose-part.js');
  // The browser ends a background that has asked for nothing in half a minute, and the user may take longer.
  const staying = setInterval(() => void chrome.runtime.getPlatformInfo(), 20_000);
  const part = await run<ChosenPart | null>(tabId, 'choosePart').finally(() => clearInterval(staying));
  if (!part) return;
  const picture = await cropPicture(await shoot(tab.windowId), part);
  // The clip keeps the page's own pixels, the picture those of the screen: with a picture twice as
  // wide as the window, a part 300 wide gives w 300 and a crop of 600.
  const [w, h] = [Math.round(part.width), Math.round(part.height)];
  const clip = { ...about(tab, words), kind: 'clip:image', w, h, thumb: await thumbnailOf(picture) } as const;
  await sendClip(clip, { html: factsOf(clip, ''), image: await toFile(picture) });
  await showBadge('✓');
}

async function startRecording(tabId: number, words: string): Promise<void> {
  const page = await chrome.tabs.get(tabId);
  const clip = about(page, words);
  const tab = { width: page.width ?? 0, height: page.height ?? 0 };
  const connection = await findConnection();
  if (!connection) throw new Error(notConnected);
  const stream = await chrome.tabCapture.getMediaStreamId({ targetTabId: tabId });
  await chrome.offscreen.createDocument({
    url: 'recorder.html',
    reasons: ['USER_MEDIA'],
    justification: 'Records the tab that the user has chosen',
  });
  // A document left open after a failed start would count as a running recording.
  await sendRequest({ record: { stream, tab, clip, connection } satisfies TabRecording }).catch(async (error) => {
    await chrome.offscreen.closeDocument();
    throw error;
  });
  // Stored rather than held in a variable, because the browser may end the background meanwhile
  // and the listener below still has to know the tab.
  await chrome.storage.local.set({ recordedTab: tabId });
  await followPointer(tabId);
  await showBadge('REC', red);
}

/** A recording without it is still one. */
const followPointer = (tabId: number) => inPage(tabId, 'follow-pointer.js').catch(() => {});

// The next page in the tab knows nothing of the recording.
chrome.tabs.onUpdated.addListener(async (tabId, { status }) => {
  if (status !== 'complete' || !(await chrome.offscreen.hasDocument())) return;
  if ((await chrome.storage.local.get('recordedTab')).recordedTab === tabId) await followPointer(tabId);
});

/** No longer than the service takes it. */
function about({ title = '', url = '' }: { title?: string; url?: string }, words: string): ClippedTab {
  const host = URL.parse(url)?.host ?? '';
  // An address that is too long is dropped whole, as a shortened one would lead elsewhere. The
  // host is still taken from the full one.
  const address = url.length > 8000 ? '' : url;
  return { uid: crypto.randomUUID(), label: cutText(title, 500), host, url: address, prompt: words.trim().slice(0, 2000), durationMs: 0 };
}

const factsOf = ({ label: title, host: domain, prompt: caption }: NewClip, pagedata: string) =>
  new Blob([JSON.stringify({ pagedata, metadata: { caption, title, domain } } satisfies ClippedPage)]);

const inPage = (tabId: number, file: string) =>
  chrome.scripting.executeScript({ target: { tabId }, files: [file] }).catch(() => {
    throw new Error('The browser lets nobody take this page.');
  });

/** Runs what a script has left in the page. */
async function run<Result>(tabId: number, name: string, given?: number): Promise<Result> {
  // The browser sends this function to the page as text, so it can use nothing from around it and
  // gets the name as an argument. Arguments must survive as JSON, hence no undefined among them.
  const func = (name: string, given?: number) => (Reflect.get(globalThis, name) as (given?: number) => Result)(given);
  const [answer] = await chrome.scripting.executeScript({ target: { tabId }, func, args: given === undefined ? [name] : [name, given] });
  if (!answer) throw new Error('This page could not be read.');
  return answer.result;
}

/** The popup has closed by then. */
async function showFailure(error: unknown): Promise<never> {
  await showBadge('!', red);
  // Thrown again so that the request fails too, instead of going on to read the state.
  throw error;
}

async function showBadge(text: string, color = green): Promise<void> {
  await chrome.action.setBadgeBackgroundColor({ color });
  await chrome.action.setBadgeText({ text });
}
