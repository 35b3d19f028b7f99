import { DomUtils } from 'htmlparser2';
import { z } from 'zod';
import type { assistantCall } from '#contract/ai/assistant.ts';
import type { RequestData } from '#contract/ai/requests.ts';
import type { DrawnPicture, ReplyEvent, ServiceReplies } from '#contract/rooms/replies.ts';
import { findWebPictures } from '../../ai/assistant/page-pictures.ts';
import { Requests, type WindowAsking } from '../../ai/Requests.ts';
import { parseShallow } from '../../base/shallow.ts';
import { readForPrompt } from '../../connectors/read-for-prompt.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import { answerArtifact } from '../artifacts/answer-artifact.ts';
import { colorsIn, fontsIn } from '../brand-kits/site-colors.ts';
import { drawEach } from './illustrating.ts';
import { drawPicture } from './pictures.ts';
import { takePictureApart } from './splitting.ts';
import { readWebPage } from './web-page.ts';

// What a window asks for with a call that waits for one reply, which comes as an event of its own.

/** How many pictures are drawn for one call. */
const mostPictures = 10;
/** The most text that is read of a page, in characters. */
const longestText = 30_000;

type Tool<Event extends ReplyEvent> = readonly [event: Event, work: (asking: WindowAsking) => Promise<ServiceReplies[Event]>];

const tool = <Event extends ReplyEvent>(...parts: Tool<Event>): Tool<Event> => parts;

const slot = z.object({ id: z.string(), prompt: z.string().min(1).max(2000) });

/** By their `aitype`. */
const tools = {
  genartifacttool: tool('qz-artifacttool-reply', async (asking) => ({ result: await answerArtifact(asking) })),
  genartifactimage: tool('qz-artifactimage-reply', async (asking) => ({
    item: named(await drawPicture(asking), asking.data.prompt),
  })),
  genimagelayers: tool('qz-imagelayers-reply', takePictureApart),
  /** Draws the pictures that the user's own agent wants, one after the other. */
  genbridgemedia: tool('qz-bridgemedia-reply', async (asking) => {
    const slots = z.array(slot).parse(asking.data.slots);
    const wanted = slots.map(({ id, prompt }) => ({ id, shows: prompt }));
    const { drawn } = await drawEach(asking, wanted, 'Image generation failed', mostPictures);
    const items = drawn.map((picture) => named(picture, slots.find(({ id }) => id === picture.id)?.prompt ?? ''));
    return { items, dropped: slots.length - items.length };
  }),
};

const named = (picture: object, prompt: string) => ({ ...picture, name: prompt.slice(0, 60) }) as DrawnPicture;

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

/** Reads the connected apps of whoever asks, one after the other. */
export const readSources = (socket: RoomSocket, { reqid, sources, ...about }: CallOf<'connectorproxy'>): Promise<void> =>
  reply(socket, 'qz-connectorproxy-reply', reqid, async () => {
    const read: string[] = [];
    for (const appId of sources) read.push(await readForPrompt(socket.data.caller, { appId, ...about }));
    return { data: read.join('\n\n') };
  });

/** Says in short what a long text says. */
export const summarize = (socket: RoomSocket, { reqid, content }: CallOf<'summarizecontent'>): Promise<void> =>
  answerByModel(socket, 'qz-summarizecontent-reply', { reqid, prompt: '' }, ({ model, signal }) =>
    model.fill(z.object({ summary: z.string() }), {
      instructions: 'You say in short what a text says: all that matters, in its own language, and nothing that it does not say.',
      words: 'Summarize this.',
      content,
      signal,
    }),
  );

const readers = {
  async fetch(address: string) {
    const { html, title, url } = await readWebPage(address);
    const page = parseShallow(html);
    for (const element of DomUtils.getElementsByTagName('style', page)) DomUtils.removeElement(element);
    const text = DomUtils.innerText(page).replaceAll(/[^\S\n]+/g, ' ');
    return {
      title,
      url: url.href,
      text: text
        .replaceAll(/\s*\n\s*/g, '\n')
        .trim()
        .slice(0, longestText),
    };
  },
  async styles(address: string) {
    const { html, title } = await readWebPage(address);
    const { elementLooks: looksOf } = await import('../brand-kits/page-styles.ts');
    const looks = await looksOf(parseShallow(/<body[\s>]/i.test(html) ? html : `<html><body>${html}</body></html>`));
    return { title, colors: colorsIn(looks, ''), fonts: fontsIn(looks) };
  },
  images: async (address: string) => ({ images: await findWebPictures(address) }),
};

/** Reads a web page for an agent. No model is needed. */
export const extractWeb = (socket: RoomSocket, { op, url, reqid }: CallOf<'webextract'>): Promise<void> =>
  reply(socket, 'qz-webextract-reply', reqid, async () => ({
    data: await readers[op](/^https?:/i.test(url) ? url : `https://${url}`),
  }));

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
