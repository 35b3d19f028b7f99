import type { NewClip } from '#contract/clips.ts';
import type { BoxConnection } from './box.ts';

/** What the popup asks of the background, which goes on when the popup has closed. */
export type Request =
  | { readonly take: 'page' | 'part' | 'recording'; readonly tabId: number; readonly words: string }
  | { readonly take: 'end-recording' }
  | { readonly take: 'state' };

/** What the background asks of the hidden page that records. */
export type RecorderRequest = { readonly record: TabRecording } | { readonly record: 'end' };

/** A position of the pointer in the recorded page, as shares of its window, and whether it was pressed there. */
export type PointerRow = readonly [time: number, x: number, y: number, isClick: boolean];

/** What a clip says of the tab that it comes from. */
export type ClippedTab = Omit<NewClip, 'kind' | 'w' | 'h' | 'thumb'>;

export interface TabRecording {
  /** The id of the stream with the tab's picture and sound. */
  readonly stream: string;
  /** How large the tab is, in its own pixels: the picture has that shape. */
  readonly tab: { readonly width: number; readonly height: number };
  readonly clip: ClippedTab;
  /** A hidden page cannot look it up. */
  readonly connection: BoxConnection;
}

export type ExtensionReply<Result> = { readonly result: Result } | { readonly problem: string };

export async function sendRequest<Result>(request: Request | RecorderRequest): Promise<Result> {
  const reply = (await chrome.runtime.sendMessage(request)) as ExtensionReply<Result>;
  if ('problem' in reply) throw new Error(reply.problem);
  return reply.result;
}

/** Answers the messages that have this field. */
export function answerMessages<Message>(field: string, work: (message: Message) => Promise<unknown>): void {
  chrome.runtime.onMessage.addListener((message, _sender, respond) => {
    if (!Object.hasOwn(Object(message), field)) return undefined;
    work(message as Message).then(
      (result) => respond({ result }),
      (error: Error) => respond({ problem: error.message }),
    );
    return true;
  });
}
