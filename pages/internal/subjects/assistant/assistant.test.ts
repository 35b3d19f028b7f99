/*
 * Checks the conversation, the drawing of its answers, the sound and the cards of types in a
 * browser, with the styles loaded because several tests measure layout. Most tests of the
 * conversation start from one helper, which records outgoing calls and plays the service by
 * handing news to `receive`. News is matched to a question by its `reqid`, so a question has to be
 * asked before anything can be told about it. Tests of scrolling put the view into the document at
 * a fixed size and wait for frames before they read positions.
 */
import '#styles/index.css';
import fc from 'fast-check';
import { Parser } from 'htmlparser2';
import { afterEach, expect, test, vi } from 'vitest';
import { setCookie } from '#common/utils/cookies.ts';
import type { AssistantNews } from '#contract/ai/assistant.ts';
import { AnswerText } from './AnswerText.ts';
import { Conversation, isStep } from './Conversation.ts';
import { ConversationView } from './ConversationView.ts';
import { QZ_AIExamples } from './examples.ts';
import { Ping } from './sound.ts';
import { afterDiagrams, TypeExplorer } from './TypeExplorer.ts';

// Runs after a failed test too, so fake timers do not stall the next one, which may wait for real
// frames.
afterEach(() => void vi.useRealTimers());

/** A conversation whose calls are kept. `tell` is the service, which speaks of the last question unless told otherwise. */
function talk() {
  const calls: { calltype: string; data: { query?: { reqid: string } } }[] = [];
  const news: unknown[] = [];
  const conversation = new Conversation(
    async (data, calltype) => void calls.push({ calltype, data: data as never }),
    (event) => news.push(event),
  );
  // Looks only at `getresponse`, so a `cancelrequest` sent in between does not hide the question
  // that came before it.
  const lastTurn = () => calls.findLast(({ calltype }) => calltype === 'getresponse')?.data.query?.reqid as string;
  // The spread comes last, so a `reqid` in `said` replaces the usual one; that is how a test
  // speaks for an earlier question.
  const tell = (said: Partial<AssistantNews>) => conversation.receive({ cmd: 'halvoro', reqid: lastTurn(), ...said });
  // Steps show in brackets and entries without a message as '[card]', so one list of strings
  // checks both kind and order.
  const said = () =>
    conversation.entries.map((entry) => (isStep(entry) ? `[${entry.label}]` : 'message' in entry ? entry.message : '[card]'));
  return { conversation, calls, news, tell, said, lastTurn, types: () => calls.map(({ calltype }) => calltype) };
}

test('a question that is cancelled before the first word leaves no answer, and its late words go nowhere', async () => {
  const { conversation, tell, said, lastTurn, types } = talk();
  await conversation.ask('One', () => ({}));
  const reqid = lastTurn();
  conversation.cancelCurrentRequest();
  await conversation.ask('Two', () => ({}));
  // Carries the `reqid` of the cancelled question while the second one is running, so its words
  // must not land in the second answer.
  tell({ reqid, text: 'late' });
  tell({ text: 'Answer' });
  // Words have arrived by now, so this cancel sends nothing: the calls below hold a single
  // `cancelrequest`, and the full answer still replaces the words so far.
  conversation.cancelCurrentRequest();
  tell({ data: { answer: 'Answer.' } });
  expect(said()).toEqual(['One', 'Two', 'Answer.']);
  expect(types()).toEqual(['getresponse', 'cancelrequest', 'getresponse']);
  expect([conversation.thinking, conversation.streamingReply, conversation.isBusy]).toEqual([false, false, false]);
});

test('an answer that breaks off stays and says why; one without words is the reason', async () => {
  const { conversation, tell, said } = talk();
  await conversation.ask('One', () => ({}));
  tell({ text: 'Half an ans' });
  tell({ error: 'The AI model does not answer.' });
  await conversation.ask('Two', () => ({}));
  // No word of the second answer has come, so the reason itself becomes the entry and `broken`
  // keeps only the reason of the first.
  conversation.failActiveTurn('The connection dropped.');
  expect(said()).toEqual(['One', 'Half an ans', 'Two', 'The connection dropped.']);
  expect([...conversation.broken.values()]).toEqual(['The AI model does not answer.']);
  expect(conversation.isBusy).toBe(false);
});

test('steps stand above an answer without words; those of an earlier turn keep their end', async () => {
  const { conversation, tell, said } = talk();
  // Both turns use the step id 'read'. The second one ends well, and that must not turn the failed
  // step of the first turn into a success.
  for (const ok of [false, true]) {
    await conversation.ask('Read it', () => ({}));
    tell({ step: { phase: 'start', stepId: 'read', label: 'Reading' } });
    tell({ step: { phase: 'end', stepId: 'read', ok } });
    tell({ data: { answer: 'Done' } });
  }
  expect(said()).toEqual(['Read it', '[Reading]', 'Done', 'Read it', '[Reading]', 'Done']);
  expect(conversation.entries.filter(isStep).map(({ ok }) => ok)).toEqual([false, true]);
});

test('whoever comes back finds what was said, and after a reset of the memory only what came since', async () => {
  // Each call makes a new conversation under the same key, so whatever it finds was stored by an
  // earlier one and not held in memory.
  const comeBack = () => {
    const found = talk();
    found.conversation.keepAs('board');
    return found;
  };
  const { conversation, tell } = comeBack();
  await conversation.ask('A mind map about bees', () => ({}));
  tell({ data: { answer: 'Here it is.' } });
  const next = comeBack();
  expect(next.said()).toEqual(['A mind map about bees', 'Here it is.']);
  expect(next.conversation.sessionid).toBe(conversation.sessionid);
  next.conversation.resetMemorySession();
  await next.conversation.ask('Two', () => ({}));
  next.tell({ data: { answer: 'Yes.' } });
  await next.conversation.ask('Three', () => ({}));
  next.tell({ text: 'Half an ans' });
  next.tell({ error: 'The line was cut.' });
  const last = comeBack();
  // The first entry is left out of the comparison; those behind it must all date from after the
  // reset.
  expect(last.said().slice(1)).toEqual(['Two', 'Yes.', 'Three', 'Half an ans']);
  const half = last.conversation.chatCollection.at(-1);
  // The reason is stored with the id of the entry it belongs to, so the half answer still has it
  // after coming back.
  expect([...last.conversation.broken]).toEqual([[half?.id, 'The line was cut.']]);
});

test('what the user was told already takes the answer away', async () => {
  const { conversation, said } = talk();
  // The preparation of the question rejects with an AbortError: the question stays, no error is
  // added as an answer, and the conversation is free again.
  await conversation.ask('This PDF', () => Promise.reject(new DOMException('', 'AbortError')));
  expect([said(), conversation.isBusy]).toEqual([['This PDF'], false]);
});

// The rows sit on both sides of a limit: at 0.29 the answer gives way to an apology, at 0.3 it is
// said as it is. A support article at 0.7 adds its link, with the address in angle brackets.
test.each([
  [{ score: 0.29 }, /^Unable to answer your question\. For more details visit \[/],
  [{ score: 0.3 }, /^So it is$/],
  [
    { score: 0.7, action_type: 'supportarticle', metadata: { url: 'https://a.org/b' } },
    /^So it is\n\n\[Read more\]\(<https:\/\/a\.org\/b>\)$/,
  ],
  [{ score: 0.69, action_type: 'update', metadata: { url: 'https://a.org/b' } }, /^So it is$/],
])('an article %j decides what is said', async (article, expected) => {
  const { conversation, tell } = talk();
  await conversation.ask('Why', () => ({}));
  tell({ data: { answer: 'So it is', relevantArticles: [article] } });
  expect(conversation.lastXResponse?.message).toMatch(expected);
});

/** All that markdown can become. */
const elements = new Set(
  'div p strong em del a ul ol li code pre blockquote table thead tbody tr th td h1 h2 h3 h4 h5 h6 hr br'.split(' '),
);
const attributes = new Set(['dir', 'href', 'title', 'target', 'rel', 'class', 'start', 'align']);

test('whatever an answer holds, no element but those of markdown comes into the dock', () => {
  const pieces = fc.constantFrom(
    '<img src=x onerror=alert(1)>',
    '<script>alert(1)</script>',
    '<svg onload=alert(1)>',
    '<iframe src="//a.b">',
    '<a href="javascript:1">x</a>',
    '[x](javascript:alert(1))',
    '![x](http://a.b/?c "d")',
    '[x](<data:text/html,1>)',
    '<style>*{}</style>',
    '<math><mtext></mtext>',
    '<!--',
    '```',
    '`',
    '\n',
    '\n\n',
    '- ',
    '1. ',
    '> ',
    '| a | b |\n|---|:-:|\n| c | ',
    '**',
    '_',
    '<b id=qzNavBar class="qz-btn">',
    '</div>',
    '"><',
    '&lt;img src=x>',
    '[a]: javascript:alert(1)\n',
    '[a]',
    '# ',
    '<form action=//a.b><button>',
    '<p style="position:fixed">',
    '\\',
    '&#106;avascript:',
    'https://a.org',
  );
  // Known pieces outweigh random strings four to one, and up to 24 are joined, so that fences,
  // links and tags also get cut or nested in each other.
  const answers = fc.array(fc.oneof({ weight: 4, arbitrary: pieces }, fc.string({ maxLength: 8 })), { maxLength: 24 });
  // The fixed seed gives the same 400 answers on each run, so a failure can be repeated.
  fc.assert(
    fc.property(answers, (parts) => {
      // One instance takes every prefix in turn, so leftovers of an earlier, half-open piece would
      // also show in the final markup.
      const answer = new AnswerText(document.createElement('div'));
      // The answer grows as it arrives, and a parser of another kind reads the whole.
      for (const [index] of parts.entries()) answer.write(parts.slice(0, index + 1).join(''));
      // Collects the offending names rather than stopping at the first, so a failure prints all of
      // them for the shrunken example.
      const wrong: string[] = [];
      const onopentag = (name: string, given: Record<string, string>) => {
        if (!elements.has(name)) wrong.push(name);
        for (const [key, value] of Object.entries(given)) {
          // An `href` needs one of the listed schemes, so a relative address counts as wrong too,
          // and a `class` may only name the language of a code block.
          const isAllowed =
            key === 'href' ? /^(?:https?|mailto|tel|ftp):/i.test(value) : key === 'class' ? value.startsWith('language-') : true;
          if (!attributes.has(key) || !isAllowed) wrong.push(`${name} ${key}=${value}`);
        }
      };
      new Parser({ onopentag }).end(answer.element.innerHTML);
      expect(wrong).toEqual([]);
    }),
    { numRuns: 400, seed: 7 },
  );
});

test('words run from the side on which their language begins', () => {
  const answer = new AnswerText(document.createElement('div'));
  answer.write('Hello\n\n- مرحبا\n- سلام');
  // Computed styles are empty for an element outside the document, so it has to be appended before
  // its direction is read.
  document.body.append(answer.element);
  expect([...answer.element.children].map((part) => getComputedStyle(part).direction)).toEqual(['ltr', 'rtl']);
});

test('what stands in an answer already stays while it grows, with what the user has selected', () => {
  const answer = new AnswerText(document.createElement('div'));
  answer.write('First, <b>bold</b>.\n\nSec');
  const [first] = answer.element.children;
  const text = first?.firstChild;
  answer.write('First, <b>bold</b>.\n\nSecond.');
  expect([...answer.element.children].map(({ textContent }) => textContent.trim())).toEqual(['First, <b>bold</b>.', 'Second.']);
  // Compares the node itself, not its text: a selection hangs on its nodes and would be lost if
  // the first paragraph were drawn anew.
  expect(first?.firstChild).toBe(text);
});

test('the list follows a growing answer every twentieth time, until one scrolls up to read', async () => {
  const { conversation, tell } = talk();
  const view = new ConversationView(conversation, { send: () => {}, escape: () => {} });
  view.element.style.cssText = 'width: 300px; height: 300px';
  document.body.replaceChildren(view.element);
  await conversation.ask('Tell', () => ({}));
  // Each round tells one line more than the round before and draws at once, so 1 to 41 makes forty
  // updates.
  const words = (from: number, to: number) => {
    for (let count = from; count < to; count++) {
      tell({ text: 'A line.\n\n'.repeat(count) });
      view.showWords();
    }
  };
  const { list } = view;
  // Resolves in the second frame, when the layout and scroll events of the first are over.
  const frames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  tell({ text: 'A' });
  view.renderNow();
  words(1, 41);
  await frames();
  // A precision of -1 allows a difference of less than 5 pixels.
  expect(list.scrollTop).toBeCloseTo(list.scrollHeight - list.clientHeight, -1);
  // Lines whose height is still guessed would move the place.
  view.following.measure();
  await frames();
  // The frames after this let the scroll event arrive before more words come; otherwise the list
  // could still count as following.
  list.scrollTop = 100;
  await frames();
  words(41, 81);
  await frames();
  expect(list.scrollTop).toBe(100);
});

test('a long answer that comes at once leaves every line where it is read, also after a time out of sight', async () => {
  const { conversation, tell } = talk();
  const view = new ConversationView(conversation, { send: () => {}, escape: () => {} });
  const { list, following } = view;
  view.element.style.cssText = 'width: 300px; height: 300px';
  document.body.replaceChildren(view.element);
  const frames = () => new Promise((resolve) => requestAnimationFrame(() => requestAnimationFrame(resolve)));
  await conversation.ask('Tell', () => ({}));
  // Lengths vary from no repeats to 22, so guessed heights are often off. The number at the start
  // of each paragraph lets `seen` tell which one it found.
  tell({ text: Array.from({ length: 90 }, (_, index) => `${index} ${'some more words '.repeat((index * 7) % 23)}`).join('\n\n') });
  view.renderNow(() => following.rejoin());
  await frames();
  // Lines have their height once their font has come.
  await document.fonts.ready;
  await expect.poll(() => list.scrollHeight - list.clientHeight - list.scrollTop).toBeLessThan(2);
  // Finds the first block that reaches below the upper edge of the list, and how far its top lies
  // from that edge; the offset is negative when the block is partly scrolled out.
  const seen = () => {
    const { top } = list.getBoundingClientRect();
    const blocks = [...list.querySelectorAll('.qz-reply > div')].map((block) => [block, block.getBoundingClientRect()] as const);
    const [block, box] = blocks.find(([, { bottom }]) => bottom > top) ?? [];
    return { number: Number.parseInt(block?.textContent ?? '', 10), offset: Math.round((box?.top ?? 0) - top) };
  };
  const placeOf = (number: number) =>
    Math.round((list.querySelectorAll('.qz-reply > div')[number]?.getBoundingClientRect().top ?? 0) - list.getBoundingClientRect().top);
  for (let step = 0; step < 25; step++) {
    // Scrolling up by 150 must move this block down by just as much: from an offset of -40 to 110.
    // Blocks above that get their real height meanwhile must not add to that.
    const { number, offset } = seen();
    list.scrollTop -= 150;
    await expect.poll(() => Math.abs(placeOf(number) - offset - 150)).toBeLessThan(2);
  }
  const before = seen();
  // The place has to be noted while the list is still in the document, since an element that is
  // taken out loses its scroll position.
  following.leave();
  view.element.remove();
  await frames();
  document.body.append(view.element);
  following.restore();
  await expect.poll(seen).toEqual(before);
});

test.each([
  ['who looks elsewhere hears one tone for several calls', false, 'on', 1],
  ['nobody hears one beside the window that has the focus', true, 'on', 0],
  ['nor with the sound off', false, 'off', 0],
])('%s', (_what, hasFocus, sound, times) => {
  vi.useFakeTimers();
  vi.spyOn(document, 'hasFocus').mockReturnValue(hasFocus);
  setCookie('veka_notify_sound', sound);
  const sounded = vi.fn();
  const ping = new Ping(() => false, sounded);
  // Calls fall at 0, 1500 and 3000 ms, and nothing has sounded by 4500. The tone comes by 5000, so
  // each call starts the wait again.
  for (const _ of [1, 2, 3]) {
    ping.play();
    vi.advanceTimersByTime(1500);
  }
  expect(sounded).toHaveBeenCalledTimes(0);
  vi.advanceTimersByTime(500);
  expect(sounded).toHaveBeenCalledTimes(times);
  vi.restoreAllMocks();
  setCookie('veka_notify_sound', 'on');
});

test('between the first words and the end of what a tool does nobody hears that there is an answer', async () => {
  const { conversation, tell } = talk();
  vi.spyOn(document, 'hasFocus').mockReturnValue(false);
  const sounded = vi.fn();
  const ping = new Ping(() => conversation.isWaiting, sounded);
  // Fake timers are on only while the sound is awaited, so the conversation itself runs on real
  // ones. The count adds up over both calls.
  const play = () => {
    vi.useFakeTimers();
    ping.play();
    vi.advanceTimersByTime(2000);
    vi.useRealTimers();
    return sounded.mock.calls.length;
  };
  await conversation.ask('Draw it', () => ({}));
  tell({ text: 'I draw it.' });
  tell({ step: { phase: 'start', stepId: 'make', label: 'Writing' } });
  expect(play()).toBe(0);
  // The final answer ends the waiting, even though the step never got an end of its own.
  tell({ data: { answer: 'I draw it.' } });
  expect(play()).toBe(1);
  vi.restoreAllMocks();
});

test('a type brings its words and examples; of two quick picks only the last shows, and the same card closes them', async () => {
  let answerFirst = (_examples: readonly []) => {};
  // Held open by hand, so the examples of the first pick can arrive after those of the second.
  const first = new Promise<readonly []>((resolve) => {
    answerFirst = resolve;
  });
  const load = vi
    .spyOn(QZ_AIExamples, 'load')
    .mockImplementation((id) => (id === 'mindmap' ? first : Promise.resolve([{ label: 'Refund', prompt: "It's" }])));
  const picked: string[] = [];
  const { element } = new TypeExplorer((words) => picked.push(words));
  const press = (name: string) => [...element.querySelectorAll('button')].find(({ textContent }) => textContent.trim() === name)?.click();
  const examples = () => [...element.querySelectorAll('.qzHVOTypeExampleItem')].map(({ textContent }) => textContent.trim());
  press('Diagrams');
  press('Mind map');
  press('Flowchart');
  await vi.waitFor(() => expect(examples()).toEqual(['Refund']), 30_000);
  answerFirst([{ label: 'Holiday', prompt: '' }] as never);
  // One turn of the microtasks lets the waiting `showExamples` go on and find that another list is
  // wanted.
  await Promise.resolve();
  expect(examples()).toEqual(['Refund']);
  // The list is already loaded, so this press only closes it and the next one opens it again.
  press('Flowchart');
  expect(examples()).toEqual([]);
  press('Flowchart');
  press('Refund');
  expect([picked.at(-1), picked[0]]).toEqual(["It's", 'Mind map about ']);
  load.mockRestore();
});

// In the first row 'ui' leaves its place and follows 'diagrams'. In the last there is no
// 'diagrams', its index is -1, and the order stays.
test.each([
  [
    ['ui', 'a', 'diagrams', 'b'],
    ['a', 'diagrams', 'ui', 'b'],
  ],
  [
    ['diagrams', 'a', 'ui'],
    ['diagrams', 'a', 'ui'],
  ],
  [
    ['ui', 'a'],
    ['ui', 'a'],
  ],
])('categories %j show as %j', (given, expected) => {
  const category = (id: string) => ({ id, name: id, icon: 'note', children: [] }) as const;
  expect(afterDiagrams(given.map(category)).map(({ id }) => id)).toEqual(expected);
});
