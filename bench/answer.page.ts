import '#styles/index.css';
import { Conversation } from '#subjects/assistant/Conversation.ts';
import { ConversationView } from '#subjects/assistant/ConversationView.ts';
import { type Benchmark, elapsed } from './benchmark.ts';
import { painted } from './support/editor.ts';

const sentence = (index: number) => `The ${index}th step takes **five** minutes, and ends with a [note](https://example.org/${index}).`;
const paragraphs = Array.from({ length: 46 }, (_, index) =>
  index % 4 === 3 ? Array.from({ length: 4 }, (_, item) => `- ${sentence(item)}`).join('\n') : [0, 1, 2, 3].map(sentence).join(' '),
);
const answer = paragraphs.join('\n\n');
const pieces = Array.from({ length: 400 }, (_, index) => answer.slice(0, Math.ceil((answer.length * (index + 1)) / 400)));

let reqid = '';
const conversation = new Conversation(
  async (data) => {
    reqid = (data as { query: { reqid: string } }).query.reqid;
    return undefined;
  },
  (news) => (news === 'words' ? view.showWords() : view.renderNow()),
);
const view = new ConversationView(conversation, { send: () => {}, escape: () => {} });
const bare = document.createElement('div');
for (const element of [view.element, bare]) {
  element.style.cssText = 'position: fixed; inset: 0 auto 0 0; width: 304px; overflow: auto; white-space: pre-wrap';
  document.body.append(element);
}

/** Each piece comes as a message of its own, as fast as the window takes them, until the last is painted. */
async function receive(show: (text: string) => void): Promise<number> {
  const { port1, port2 } = new MessageChannel();
  return elapsed(async () => {
    const all = new Promise<void>((resolve) => {
      let count = 0;
      port1.onmessage = ({ data }) => {
        show(data);
        if (++count === pieces.length) resolve();
      };
    });
    for (const piece of pieces) port2.postMessage(piece);
    await all;
    await painted();
  });
}

/** An answer of 2,000 words that arrives in 400 pieces, shown in the dock, against writing the same pieces into one bare element. */
export default {
  limit: 1.5,
  async ours() {
    conversation.entries.length = 0;
    await conversation.ask('Tell', () => ({}));
    bare.hidden = true;
    const time = await receive((text) => conversation.receive({ cmd: 'halvoro', reqid, text }));
    conversation.receive({ cmd: 'halvoro', reqid, data: { answer } });
    // What is done once there is time does not slow the other side.
    await new Promise((resolve) => requestIdleCallback(resolve));
    for (const _frame of [1, 2, 3]) await painted();
    if (view.list.textContent.split(/\s+/).length < 2000) throw new Error('The answer is not there');
    return time;
  },
  async bare() {
    bare.hidden = false;
    const time = await receive((text) => {
      bare.textContent = text;
    });
    bare.textContent = '';
    return time;
  },
} satisfies Benchmark;
