/*
 * Carries a question from a window to a persona and its answer back. A turn is first stored, then
 * answered by the model or, for a confirmed proposal, straight from memory; the outcome is kept in
 * one transaction, and only then do the reading windows hear of it. Memory objects are made anew
 * for each call, so the only state held here is the map of running turns, which lets a window
 * cancel. A plan from the model becomes a stored proposal, and a later turn that takes it becomes
 * a "create" for the asking window.
 */
import { z } from 'zod';
import type { Question } from '#contract/ai/assistant.ts';
import type { Material, WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import type { PersonaTurn } from '#contract/ai/persona.ts';
import type { HeardOf, Interaction, PersonaAnswer, PersonaDone, PersonaMessage, PersonaNews } from '#contract/rooms/personas.ts';
import { turnPlaceOf } from '../../ai/assistant/Assistant.ts';
import type { Talker } from '../../ai/assistant/converse.ts';
import { cutTo } from '../../ai/assistant/Memory.ts';
import { answerOnPage } from '../../ai/assistant/page-turn.ts';
import { defineTool } from '../../ai/assistant/tool.ts';
import { cancelled, Requests, type WindowAsking } from '../../ai/Requests.ts';
import { modelInstructions } from '../../ai/writers.ts';
import { sentenceOf } from '../../Refusal.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { readPictureForModel } from '../ai/pictures.ts';
import { memoryLines, PersonaMemory } from './PersonaMemory.ts';
import { type Taken, takenOf } from './taken-of.ts';

/** How many turns are kept word by word; of those before, a persona has notes. */
const keptWhole = 4;
/**
 * With 12 turns not yet noted, the first 8 go into the notes and the last 4 stay as they were
 * said. The next notes are then due after 8 more turns.
 */
const noteAfter = 12;

/**
 * A choice needs at least two options, none of them empty.
 */
const options = z.array(z.string().min(1)).min(2);
const clicks = z.object({
  by: z.union([
    z.object({ type: z.literal('confirm') }),
    z.object({ type: z.enum(['single', 'multi']), options }),
    z.object({ type: z.literal('number'), min: z.int().optional(), max: z.int().optional(), unit: z.string().optional() }),
  ]),
});

/**
 * What the model fills in as notes. The list of facts may be empty, a single fact may not.
 */
const notes = z.object({ summary: z.string(), facts: z.array(z.string().min(1)) });

/** What came of a turn: its answer, and what the window that has asked does now. */
interface Outcome {
  /**
   * Has no id yet: keepOutcome adds the one that the window has chosen for the answer.
   */
  readonly answer: Omit<PersonaAnswer, 'id'>;
  /**
   * Calls for the asking window alone; other readers get just the messages.
   */
  readonly functions?: readonly WindowCall[];
  /** What the answer says besides that. */
  readonly said?: string | undefined;
  /**
   * The part of a plan that the user is not shown. It is stored under the question, and take adds
   * it to the "create" call.
   */
  readonly material?: Material;
  /** The turn whose proposal the user has taken. */
  readonly taken?: PersonaMessage;
}

/** The personas of all boards: they answer, and remember. */
export class Personas {
  /** The running turn of each window with each persona. */
  private readonly running = new Map<string, string>();

  constructor(private readonly service: Service) {}

  memoryOf({ data }: RoomSocket, cid: string, isShared: boolean): PersonaMemory {
    return new PersonaMemory(this.service, data.projectId, cid, data.caller.user.username, isShared);
  }

  /** What cannot be kept is not asked. */
  chat(socket: RoomSocket, turn: PersonaTurn): void {
    // The memory keeps userPrompt, while the request runs with question. They differ only where
    // the window sends both.
    const { cid, question, userPrompt = question, memoryConfig, ids } = turn;
    const memory = this.memoryOf(socket, cid, memoryConfig.sharedMemory === true);
    // Sent again, a question is asked once.
    if (memory.ask(ids[0], userPrompt)) void this.takeTurn(socket, turn, memory);
  }

  /**
   * Nobody waits for this: the command has returned while the model still works, so the result
   * reaches the windows through tellDone.
   */
  private async takeTurn(socket: RoomSocket, turn: PersonaTurn, memory: PersonaMemory): Promise<void> {
    const { cid, question, reqid, memoryConfig, ids } = turn;
    const [id] = ids;
    // The socket is part of the key, so the same persona can answer two windows at once and each
    // cancels its own turn.
    const key = `${socket.id} ${cid}`;
    this.running.set(key, reqid);
    const requests = this.service.use(Requests);
    const came = await requests.run(socket, { ...turn, prompt: question }, (asking) => this.reply(asking, socket, turn, memory));
    // The service is closing, so nothing more is written or told.
    if (this.service.lifetime.aborted) return;
    // A second question may have replaced this entry meanwhile. Deleting it regardless would leave
    // that newer turn without a way to be cancelled.
    if (this.running.get(key) === reqid) this.running.delete(key);
    // From here on this outcome counts, not what came from the model: an answer that could not be
    // stored has turned into an error.
    const outcome = this.keepOutcome(memory, ids, came);
    const error = 'error' in outcome ? outcome.error : undefined;
    const { answer, functions, said, taken } = 'error' in outcome ? ({} as Partial<Outcome>) : outcome;
    // Taking a proposal has changed the stored message that made it, so that older turn is sent
    // again ahead of this one.
    const messages = [...(taken ? memory.turn(memory.questionOf(taken)) : []), ...memory.turn(id)];
    this.tellDone(socket, memory, reqid, { messages, ...(functions && { functions, answer: said }), ...(error && { error }) });
    // Runs on in the background. If it fails, the old notes stay and the same turns are still due
    // after the next answer.
    if (answer && memoryConfig.memoryEnabled !== false) void this.takeNotes(memory, turn.modeltype).catch(() => {});
  }

  /** One that cannot be kept, as on a full disk, has failed: nothing is made of it, and the window hears why. */
  private keepOutcome(memory: PersonaMemory, [id, answerId]: PersonaTurn['ids'], outcome: Outcome | { error: string }): typeof outcome {
    try {
      // The answer and its material stand or fall together; a proposal without its material could
      // not be made in full later.
      this.service.database.transaction(() => {
        if ('error' in outcome) {
          // A failure is kept as an answer marked as a problem. A cancelled question gets no
          // answer at all.
          if (outcome.error !== cancelled) memory.answer(id, { id: answerId, content: outcome.error, isProblem: true });
          return;
        }
        memory.answer(id, { id: answerId, ...outcome.answer });
        if (outcome.material) memory.keepMaterial(id, outcome.material);
      });
      return outcome;
    } catch (error) {
      this.service.report(`The answer of a persona was not kept: ${(error as Error).stack}`);
      return { error: sentenceOf(error) };
    }
  }

  /**
   * Builds the same key as takeTurn, and reaches the latest turn of this window with the persona.
   */
  cancel(socket: RoomSocket, cid: string): void {
    this.service.use(Requests).cancel(socket, this.running.get(`${socket.id} ${cid}`) ?? '');
  }

  /** What a window has made of an answer to its user belongs to that. */
  report(socket: RoomSocket, memory: PersonaMemory, id: string, news: Pick<PersonaAnswer, 'content' | 'placed'>): void {
    const [question, answer] = memory.turn(id);
    // In a shared memory others can read the answer too, but only who has asked may change it. A
    // question still without an answer is left alone.
    if (!answer || question?.userid !== memory.username) return;
    const { role: _, turn: __, ...kept } = answer;
    // The news replaces content and placed; the rest of the answer, such as its proposal, stays.
    memory.answer(id, { ...kept, ...news });
    // No running request belongs to this, hence the empty reqid.
    this.tellDone(socket, memory, '', { messages: memory.turn(id) });
  }

  /** A turn that somebody's own agent has answered. */
  keep(
    socket: RoomSocket,
    memory: PersonaMemory,
    { ids, question, ...answer }: Omit<PersonaAnswer, 'id'> & { readonly ids: PersonaTurn['ids']; readonly question: string },
  ): void {
    const [turn, id] = ids;
    const { content, placed, isProblem } = answer;
    // The same ids sent twice end here, so a repeated report neither overwrites the answer nor is
    // told again.
    if (!memory.ask(turn, question)) return;
    // An answer without words was stopped.
    if (content) memory.answer(turn, { id, content, ...(placed && { placed }), ...(isProblem && { isProblem }) });
    this.tellDone(socket, memory, '', { messages: memory.turn(turn) });
  }

  forget(socket: RoomSocket, memory: PersonaMemory): void {
    memory.forget();
    const { cid, isShared: sharedMemory } = memory;
    // An empty page of history, which replaces what each reader shows. It goes to the window that
    // has asked for the reset as well.
    const history = { cmd: 'aiconceptbuilder', cid, sharedMemory, messages: [], hasOlder: false, isReset: true };
    for (const reader of this.readersOf(socket, memory)) this.service.rooms.answer(reader, history);
  }

  /** What a model on the user's own machine has to know, which has no other memory. */
  describe(memory: PersonaMemory, { memoryEnabled, recentPlacements }: Pick<PersonaTurn, 'recentPlacements'> & { memoryEnabled: boolean }) {
    const made = this.madeBy(memory, recentPlacements).map(({ cid, label }) => `- ${label} (${cid})`);
    const said = memoryEnabled ? memory.recall(2000, false).map(({ role, content }) => `${role}: ${content}`) : [];
    // An empty half is left out with its heading; with nothing said and nothing made this is an
    // empty string.
    return [said.length > 0 && `Said before:\n${said.join('\n')}`, made.length > 0 && `Made on this board:\n${made.join('\n')}`]
      .filter(Boolean)
      .join('\n\n');
  }

  /** Everybody on the board reads along with a shared memory, and nobody else with one's own. */
  private readersOf({ data }: RoomSocket, { projectId, isShared }: PersonaMemory): RoomSocket[] {
    // With one's own memory this still finds all windows that the same user has open on the
    // project.
    const { username } = data.caller.user;
    return this.service.rooms.joined.filter(
      (other) => other.data.projectId === projectId && (isShared || other.data.caller.user.username === username),
    );
  }

  private tellDone(socket: RoomSocket, memory: PersonaMemory, reqid: string, done: Omit<PersonaDone, 'sharedMemory'>): void {
    const { messages } = done;
    for (const reader of this.readersOf(socket, memory)) {
      // Functions, error and words go to the asking window only. If every reader got the
      // functions, each would carry them out.
      const fulldata = { sharedMemory: memory.isShared, ...(reader === socket ? done : { messages }) };
      tell(reader, 'conceptbuilder-done', { sessionID: socket.data.sessionID, cid: memory.cid, reqid, fulldata });
    }
  }

  private async reply(asking: WindowAsking, socket: RoomSocket, turn: PersonaTurn, memory: PersonaMemory): Promise<Outcome> {
    const { cid, reqid, memoryConfig, recentPlacements } = turn;
    // The proposal open at the start. The model may take long, so take checks again that it is
    // still the open one.
    const open = memory.proposing;
    // A click on the proposal needs no model. Where nothing is open or nothing is left to take,
    // the user is told so in an ordinary answer.
    if (turn.confirms) return (open && this.take(open, memory, takenOf(open, turn.chosen))) ?? { answer: { content: notOpen } };
    const heard = { sessionID: socket.data.sessionID, cid, reqid };
    const talker: Talker = {
      model: asking.model,
      signal: asking.signal,
      past: {
        numbers: new Map(),
        // With memory switched off the model gets no past, though the turn itself is still stored.
        recall: (tokens) => (memoryConfig.memoryEnabled === false ? [] : memory.recall(tokens)),
        // The words are kept with their answer.
        add({ picture }) {
          // Stored under the question, so that later turns can show the picture to the model
          // again.
          if (picture) memory.keepPicture(turn.ids[0], picture);
        },
      },
      tell({ text, step }) {
        // Tokens and steps go to the asking window alone; other readers hear of the turn once it
        // is done.
        if (text !== undefined) tell(socket, 'conceptbuilder-token', { ...heard, data: text });
        if (step) tell(socket, 'conceptbuilder-step', { ...heard, tool: step.label ?? '', ...step });
      },
    };
    // The tools below fill these two while the model answers, and they are read after it has
    // finished.
    let interaction: Interaction | undefined;
    // Undefined means that "take" was not called; an empty list means that it was, for everything
    // ticked.
    let titles: readonly string[] | undefined;
    // Undefined without an open proposal. Then the model neither hears of an offer nor gets the
    // tool "take".
    const offered = open?.proposal?.items.map(({ title, kind }) => `“${title}” (${kind})`).join(', ');
    const made = this.madeBy(memory, recentPlacements);
    const reply = await answerOnPage(talker, turn satisfies Question, {
      ...turnPlaceOf(socket, asking, turn, talker.tell, readPictureForModel),
      role: 'persona',
      told: (numberOf) =>
        [
          `On the board you are ${numberOf(cid)}.`,
          made.length > 0 && `You have made: ${made.map((each) => `${numberOf(each.cid)} “${each.label}”`).join(', ')}.`,
          offered && `You have offered to make ${offered}. Where the user wants some of that, call "take".`,
        ]
          .filter(Boolean)
          .join('\n'),
      tools: {
        choices: defineTool('Lets the user answer your question with a click.', clicks, ({ by }) => {
          // If the model calls this more than once, the last call counts.
          interaction = by as Interaction;
          return 'The user sees them below your answer.';
        }),
        ...(offered && {
          take: defineTool(
            'Makes what the user has taken of your offer. Without titles it is all that they have ticked.',
            z.object({ titles: z.array(z.string()).optional() }),
            (given) => {
              titles = given.titles ?? [];
              // Titles have to match exactly, as takenOf compares them in the same way.
              const unknown = titles.filter((title) => !open?.proposal?.items.some((item) => item.title === title));
              if (unknown.length > 0) throw new Error(`You have not offered ${unknown.join(', ')}.`);
              return 'It is being made.';
            },
          ),
        }),
      },
      // A persona asks in words.
      without: ['ask', 'buttons', 'guide'],
    });
    const { answer: said = '', functions = [] } = reply;
    // Done here and not inside the tool, because the answer is kept with the words of the whole
    // reply. An empty list is passed as undefined, so that takenOf falls back to what the user has
    // ticked.
    const taken = open && titles && this.take(open, memory, takenOf(open, turn.chosen, titles.length > 0 ? titles : undefined), said);
    if (taken) return taken;
    // A plan is not carried out by the window: it is split off here and kept as a proposal until
    // the user takes some of it.
    const plan = functions.find(({ name }) => name === 'plan')?.result as WindowCalls['plan'] | undefined;
    const others = functions.filter(({ name }) => name !== 'plan');
    // Items, title and canDraw are what the user sees and decides on. Everything else in the plan
    // is material.
    const { items, canDraw, title, ...material } = plan ?? {};
    const proposal = items && { title: title ?? '', items, canDraw: canDraw === true };
    // The model may call a tool without a word, but an answer needs words to be shown and kept.
    const content = said || (proposal ? 'I would make this for you:' : 'Here it is.');
    return {
      answer: { content, ...(interaction && { interaction }), ...(proposal && { proposal }) },
      ...(others.length > 0 && { functions: others, said: content }),
      ...(plan && { material }),
    };
  }

  /** Nothing where nothing is left of the proposal. */
  private take(open: PersonaMessage, memory: PersonaMemory, taken: readonly Taken[], said = ''): Outcome | undefined {
    // Somebody else may have taken it meanwhile.
    if (taken.length === 0 || memory.proposing?.id !== open.id) return undefined;
    // The number of the turn finds the material that was stored with the plan.
    const { role: _, turn: seq, ...answer } = open;
    const titles = taken.map(({ title }) => title);
    // Marks the proposal as taken. There is no await between the check above and this write, so of
    // two windows that take at once the second finds it gone.
    if (answer.proposal) memory.answer(memory.questionOf(open), { ...answer, proposal: { ...answer.proposal, taken: titles } });
    const functions = [{ name: 'create', result: { title: answer.proposal?.title, items: taken, ...memory.materialOf(seq) } }];
    return { answer: { content: said || `I am making: ${titles.join(', ')}.` }, functions, taken: open };
  }

  /** What the persona has made and is still there, in the order in which it came. */
  private madeBy(memory: PersonaMemory, placements: PersonaTurn['recentPlacements'] = {}) {
    // The name given at placing comes first. If a thing was placed twice, the later label wins.
    const labels = new Map(memory.page().messages.flatMap(({ placed = [] }) => placed.map(({ cid, label }) => [cid, label] as const)));
    // The placements sent by the window decide what is still there; the memory only supplies
    // names. A thing not on this page of messages keeps the label from its placement.
    return Object.entries(placements).map(([cid, { componentLabel }]) => ({ cid, label: labels.get(cid) ?? componentLabel }));
  }

  /** Sums up what is too long to be read with each question. */
  private async takeNotes(memory: PersonaMemory, modeltype: string | undefined): Promise<void> {
    const before = memory.notes;
    const turns = memory.since(before.seq);
    // Of 12 turns this leaves the first 8.
    const past = turns.slice(0, -keptWhole);
    const last = past.at(-1);
    if (turns.length < noteAfter || !last) return;
    const { instructions } = await modelInstructions('notes');
    const { model } = this.service.use(Requests);
    // Gives up after five minutes. The notes are written by the same model that the turn has asked
    // for.
    const asked = { signal: AbortSignal.timeout(300_000), ...(modeltype && { model: modeltype }) };
    const said = past.flatMap((turn) => turn.said.map(({ role, content }) => `${role}: ${content}`));
    const content = `Noted before:\n${memoryLines(before.summary, before.facts) || 'Nothing'}\n\nSaid since:\n${said.join('\n')}`;
    // A fifth stays free for the instructions and the answer: with a context of 10,000, the text
    // may take 8,000.
    const room = (await model.context(asked)) * 0.8;
    const answer = await model.fill(notes, { ...asked, instructions, content: cutTo(room, content), words: 'Note what matters.' });
    // The number of the last turn summed up is stored with the notes, so the next round begins
    // after it and no turn is noted twice.
    memory.note({ ...answer, seq: last.seq });
  }
}

/**
 * The cast loosens the types of emit, while the signature still ties each event to its own news.
 * Listeners get an empty name first and the news second.
 */
const tell = <Name extends keyof PersonaNews>(socket: RoomSocket, event: Name, news: HeardOf<Name>) =>
  (socket.emit as (event: string, name: string, news: object) => boolean)(event, '', news);

const notOpen = 'This is no longer open: it has been taken already, or we have moved on.';
