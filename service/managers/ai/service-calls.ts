import { z } from 'zod';
import type { assistantCall } from '#contract/ai/assistant.ts';
import type { RequestData } from '#contract/ai/requests.ts';
import { cutText } from '#contract/cut-text.ts';
import type { DrawnPicture, ReplyEvent, ServiceReplies } from '#contract/rooms/replies.ts';
import type { RoomMessage } from '#contract/rooms/room.ts';
import { longText } from '#contract/shapes.ts';
import { cutTo } from '../../ai/assistant/Memory.ts';
import { findWebPictures } from '../../ai/assistant/page-pictures.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import { Beside, type Reader } from '../../base/Beside.ts';
import { checkShape } from '../../base/rights.ts';
import { readForPrompt } from '../../connectors/read-for-prompt.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import { answerArtifact } from '../artifacts/answer-artifact.ts';
import { tellAnswer } from './answer-window.ts';
import { drawEach } from './illustrating.ts';
import { drawPicture, libraryAddressOf } from './pictures.ts';
import { takePictureApart } from './splitting.ts';
import { readWebPage } from './web-page.ts';

// What a window asks for with a call that waits for one reply, which comes as an event of its own.

/** How many pictures are drawn for one call. */
const mostPictures = 10;
/** The most text that is read of a page, in tokens. */
const mostOfPage = 10_000;

type Tool<Event extends ReplyEvent> = readonly [event: Event, work: (asking: WindowAsking) => Promise<ServiceReplies[Event]>];

const tool = <Event extends ReplyEvent>(...parts: Tool<Event>): Tool<Event> => parts;

const words = longText.min(1);
const wantedSlots = z.array(z.object({ id: longText, prompt: words }));

/** The tools by their `aitype`. */
const tools = {
  genartifacttool: tool('qz-artifacttool-reply', async (asking) => ({ result: await answerArtifact(asking) })),
  genartifactimage: tool('qz-artifactimage-reply', async (asking) => {
    const prompt = checkShape(words, asking.data.prompt);
    return { item: inLibrary(asking, await drawPicture(asking), prompt) };
  }),
  genimagelayers: tool('qz-imagelayers-reply', takePictureApart),
  /** Draws the pictures that the user's own agent wants, one after the other. */
  genbridgemedia: tool('qz-bridgemedia-reply', async (asking) => {
    const slots = checkShape(wantedSlots, asking.data.slots);
    if (slots.length === 0) return {};
    const wanted = slots.map(({ id, prompt }) => ({ id, shows: prompt }));
    const { drawn } = await drawEach(asking, wanted, '', mostPictures);
    const items = drawn.map((picture) => inLibrary(asking, picture, slots.find(({ id }) => id === picture.id)?.prompt ?? ''));
    return { items, dropped: slots.length - items.length };
  }),
};

const inLibrary = (asking: WindowAsking, picture: Readonly<Record<string, unknown>>, prompt: string) =>
  ({ ...picture, url: libraryAddressOf(asking, picture.imageID), name: cutText(prompt, 60) }) as DrawnPicture;

/** False for an `aitype` that is answered otherwise. */
export function answerTool(socket: RoomSocket, aitype: string, data: RequestData): boolean {
  if (!Object.hasOwn(tools, aitype)) return false;
  const [event, work] = tools[aitype as keyof typeof tools];
  void answerByModel(socket, event, data, work);
  return true;
}

/** Replies with what a model writes. That waits for its turn, costs a credit, and ends with the window. */
const answerByModel = (socket: RoomSocket, event: ReplyEvent, data: RequestData, work: (asking: WindowAsking) => Promise<object>) =>
  reply(socket, event, data.reqid, async () => {
    const done = await socket.data.caller.service.use(Requests).run(socket, data, work);
    if ('error' in done) throw new Refusal(String(done.error));
    return done;
  });

type CallOf<Type extends string> = Extract<z.output<typeof assistantCall>, { calltype: Type }>['data'];

/** Answers by what is read elsewhere. It waits for others of its kind alone, and for no model. */
const answerByReading = (socket: RoomSocket, event: ReplyEvent, reqid: string, work: () => Promise<object>) =>
  reply(socket, event, reqid, () => {
    const { service, user } = socket.data.caller;
    return service.use(Requests).inTurn(`${user.username} reads`, work);
  });

/** Reads the connected apps of whoever asks, one after the other. */
export const readSources = (socket: RoomSocket, { reqid, sources, ...about }: CallOf<'connectorproxy'>): Promise<void> =>
  answerByReading(socket, 'qz-connectorproxy-reply', reqid, async () => {
    const read: string[] = [];
    for (const appId of sources) read.push(await readForPrompt(socket.data.caller, { appId, ...about }));
    return { data: read.join('\n\n') };
  });

/** Says in short what a long text says. */
export const summarize = (socket: RoomSocket, { reqid, content }: CallOf<'summarizecontent'>): Promise<void> =>
  answerByModel(socket, 'qz-summarizecontent-reply', { reqid, prompt: '', content }, async ({ model, signal }) =>
    model.fill(z.object({ summary: z.string() }), {
      instructions: 'You say in short what a text says: all that matters, in its own language, and nothing that it does not say.',
      words: 'Summarize this.',
      content: cutTo((await model.context({ signal })) * 0.8, content),
      signal,
    }),
  );

const readers = {
  async fetch(address: string, beside: Reader) {
    const { html, title, url } = await readWebPage(address, beside);
    const text = await beside.run('wordsOf', html);
    if (!text) throw new Refusal('This page has no text.');
    return { title, url, text: cutTo(mostOfPage, text) };
  },
  async styles(address: string, beside: Reader) {
    const { html, title } = await readWebPage(address, beside);
    return { title, ...(await beside.run('stylesOfPage', html)) };
  },
  images: async (address: string, beside: Reader) => ({ images: await findWebPictures(address, beside) }),
};

/** Reads a web page for an agent. No model is needed. */
export const extractWeb = (socket: RoomSocket, { op, url, reqid }: CallOf<'webextract'>): Promise<void> =>
  answerByReading(socket, 'qz-webextract-reply', reqid, async () => ({
    data: await readers[op](/^https?:/i.test(url) ? url : `https://${url}`, socket.data.caller.service.use(Beside)),
  }));

/** The events that answer, by the `aitype` or the `calltype`. */
const events: ReadonlyMap<unknown, ReplyEvent> = new Map([
  ...Object.entries(tools).map(([aitype, [event]]) => [aitype, event] as const),
  ['connectorproxy', 'qz-connectorproxy-reply'],
  ['summarizecontent', 'qz-summarizecontent-reply'],
  ['webextract', 'qz-webextract-reply'],
]);

/** Tells a window that a request is refused, as it would hear the answer. */
export function tellRefusal(socket: RoomSocket, given: RoomMessage, error: string): void {
  const { cmd, aitype, calltype, compid, data } = given as RoomMessage & Readonly<Record<string, unknown>>;
  const event = events.get(aitype ?? calltype);
  const asked = Object(data);
  if (event) socket.emit(event, { reqid: asked.reqid, ok: false, error });
  else tellAnswer(socket, { cmd, ...Object({ aitype, compid }) }, asked, { error });
}

async function reply(socket: RoomSocket, event: ReplyEvent, reqid: string, work: () => Promise<object>): Promise<void> {
  const answer = await work().then(
    (done) => ({ ok: true, ...done }),
    (error) => {
      if (!(error instanceof Refusal)) socket.data.caller.service.report(`A call failed: ${(error as Error).stack}`);
      return { ok: false, error: sentenceOf(error) };
    },
  );
  socket.emit(event, { reqid, ...answer } as never);
}
