/*
 * Does for a user's agent what it leaves to the service: reading web pages and drawing pictures.
 * Both ways go through reply, which runs the work and sends its result, or one sentence about its
 * failure, as an event with the request's reqid. Pages are read by the reader that op names,
 * without a model. Pictures run as a request of the user through Requests, and are gathered beside
 * it for the reply.
 */
import { DomUtils } from 'htmlparser2';
import { z } from 'zod';
import type { RequestData } from '#contract/ai/requests.ts';
import type { ServiceReplies } from '#contract/rooms/agent-calls.ts';
import { findWebPictures } from '../../ai/assistant/page-pictures.ts';
import { Requests } from '../../ai/Requests.ts';
import { parseShallow } from '../../base/shallow.ts';
import { Refusal, sentenceOf } from '../../Refusal.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import { colorsIn, fontsIn } from '../brand-kits/site-colors.ts';
import { requirePictures } from './illustrating.ts';
import { drawPicture } from './pictures.ts';
import { readWebPage } from './web-page.ts';

// What the user's own agent leaves to the service. The window passes it on.

/** So many pictures are drawn for one call. */
const mostPictures = 10;
/** Of a page, in characters. */
const longestText = 30_000;

const readers = {
  async fetch(address: string) {
    const { html, title, url } = await readWebPage(address);
    const page = parseShallow(html);
    for (const element of DomUtils.getElementsByTagName('style', page)) DomUtils.removeElement(element);
    // Runs of blanks shrink to one here but line breaks stay, since the next step needs them: it
    // joins a break and all the space around it into one break, so empty lines vanish. The cut to
    // the longest length comes last and counts the tidied text.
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
    // Html without a body tag is wrapped, so that the looks are worked out on a whole document.
    const looks = await looksOf(parseShallow(/<body[\s>]/i.test(html) ? html : `<html><body>${html}</body></html>`));
    return { title, colors: colorsIn(looks, ''), fonts: fontsIn(looks) };
  },
  images: async (address: string) => ({ images: await findWebPictures(address) }),
};

interface WebQuestion {
  readonly op: keyof typeof readers;
  readonly url: string;
  readonly reqid: string;
}

/** Reads a web page for an agent. No model is needed. */
export function extractWeb(socket: RoomSocket, { op, url, reqid }: WebQuestion): Promise<void> {
  return reply(socket, 'qz-webextract-reply', reqid, async () => ({
    data: await readers[op](/^https?:/i.test(url) ? url : `https://${url}`),
  }));
}

const slot = z.object({ id: z.string(), prompt: z.string().min(1).max(2000) });

/** Draws the pictures that an agent wants, one after the other. */
export function fillMedia(socket: RoomSocket, data: RequestData): Promise<void> {
  return reply(socket, 'qz-bridgemedia-reply', data.reqid, async () => {
    // Parsed inside the work, so slots of a wrong shape end in a reply with an error.
    const slots = z.array(slot).parse(data.slots);
    const items: Record<string, unknown>[] = [];
    let failure: unknown;
    const draw = async (asking: Parameters<typeof drawPicture>[0]) => {
      requirePictures(asking);
      for (const { id, prompt } of slots.slice(0, mostPictures)) {
        try {
          const request = { reqid: data.reqid, prompt, imagemodeltype: data.imagemodeltype };
          items.push({ id, name: prompt.slice(0, 60), ...(await drawPicture({ ...asking, data: request })) });
        } catch (error) {
          // A cancelled request ends the loop here. Any other failure costs just this one picture,
          // and the next is tried.
          asking.signal.throwIfAborted();
          failure = error;
        }
      }
      // Empty, because the pictures travel in items and not in the answer of the request.
      return {};
    };
    await socket.data.caller.service.use(Requests).answer(socket, 'aitool', data, async (asking) =>
      draw(asking).catch((error) => {
        // Noted for the reply below, and thrown on so that the request itself fails too.
        failure = error;
        throw error;
      }),
    );
    // One finished picture is enough for success. Of 12 slots ten are tried; if one of those
    // fails, 9 items go out and dropped is 3. With no picture at all, the latest failure becomes
    // the error.
    if (items.length === 0) throw failure ?? new Refusal('Image generation failed');
    return { items, dropped: slots.length - items.length };
  });
}

async function reply(socket: RoomSocket, event: keyof ServiceReplies, reqid: string, work: () => Promise<object>): Promise<void> {
  const answer = await work().then(
    (done) => ({ ok: true, ...done }),
    (error) => ({ ok: false, error: sentenceOf(error) }),
  );
  socket.emit(event, '', { reqid, ...answer });
}
