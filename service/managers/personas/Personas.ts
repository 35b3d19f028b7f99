import { z } from 'zod';
import type { AssistantNews, AssistantReply } from '#contract/ai/assistant.ts';
import type { Material, WindowCall, WindowCalls } from '#contract/ai/hands.ts';
import { sentence } from '#contract/ai/limits.ts';
import type { PersonaTurn } from '#contract/ai/persona.ts';
import type { HeardOf, Interaction, PersonaAnswer, PersonaDone, PersonaMessage, PersonaNews } from '#contract/rooms/personas.ts';
import { type Done, Hands, type Window } from '../../ai/assistant/Hands.ts';
import { Talking, toldOf } from '../../ai/assistant/Talking.ts';
import { type Asking, cancelled, Requests } from '../../ai/Requests.ts';
import { instructionsOf } from '../../ai/writers.ts';
import { sentenceOf } from '../../Refusal.ts';
import { askWindow } from '../../rooms/ask-window.ts';
import type { RoomSocket } from '../../rooms/Rooms.ts';
import type { Service } from '../../Service.ts';
import { readPicture } from '../ai/pictures.ts';
import { type Made, meantBy } from './meant-by.ts';
import { linesOf, PersonaMemory } from './PersonaMemory.ts';
import { takenOf } from './taken-of.ts';

/** So many turns are kept word by word; of those before, a persona has notes. */
const keptWhole = 4;
const noteAfter = 12;

const clicks = z.object({
  type: z.enum(['confirm', 'single', 'multi', 'number', 'none']),
  options: z.array(z.string().min(1).max(60)).max(6),
  min: z.int().min(0).max(10_000),
  max: z.int().min(0).max(10_000),
  unit: z.string().max(20),
});

const notes = z.object({ summary: z.string().max(1200), facts: z.array(sentence).max(12) });

/** What came of a turn: its answer, and what the window that has asked does now. */
interface Outcome {
  readonly answer: Omit<PersonaAnswer, 'id'>;
  readonly functions?: readonly WindowCall[];
  /** What the answer says besides that. */
  readonly said?: string | undefined;
  readonly material?: Material;
  /** The turn whose proposal the user has taken. */
  readonly taken?: PersonaMessage;
}

/** The personas of all boards: they answer, and remember. */
export class Personas {
  /** The running turn of each window with each persona. */
  private readonly running = new Map<string, string>();
  private readonly talking = new Talking();

  constructor(private readonly service: Service) {}

  memoryOf({ data }: RoomSocket, cid: string, isShared: boolean): PersonaMemory {
    return new PersonaMemory(this.service, data.projectId, cid, data.caller.user.username, isShared);
  }

  /** What cannot be kept is not asked. */
  chat(socket: RoomSocket, turn: PersonaTurn): void {
    const { cid, question, userPrompt = question, memoryConfig, ids } = turn;
    const memory = this.memoryOf(socket, cid, memoryConfig.sharedMemory === true);
    // Sent again, a question is asked once.
    if (memory.ask(ids[0], userPrompt)) void this.takeTurn(socket, turn, memory);
  }

  private async takeTurn(socket: RoomSocket, turn: PersonaTurn, memory: PersonaMemory): Promise<void> {
    const { cid, question, reqid, memoryConfig, ids } = turn;
    const [id] = ids;
    const key = `${socket.id} ${cid}`;
    this.running.set(key, reqid);
    const requests = this.service.use(Requests);
    const came = await requests.run(socket, { ...turn, prompt: question }, (asking) => this.reply(asking, socket, turn, memory));
    if (this.running.get(key) === reqid) this.running.delete(key);
    const outcome = this.keepOutcome(memory, ids, came);
    const error = 'error' in outcome ? outcome.error : undefined;
    const { answer, functions, said, taken } = 'error' in outcome ? ({} as Partial<Outcome>) : outcome;
    const messages = [...(taken ? memory.turn(memory.questionOf(taken)) : []), ...memory.turn(id)];
    this.tellDone(socket, memory, reqid, { messages, ...(functions && { functions, answer: said }), ...(error && { error }) });
    if (answer && memoryConfig.memoryEnabled !== false) void this.takeNotes(memory, turn.modeltype).catch(() => {});
  }

  /** One that cannot be kept, as on a full disk, has failed: nothing is made of it, and the window hears why. */
  private keepOutcome(memory: PersonaMemory, [id, answerId]: PersonaTurn['ids'], outcome: Outcome | { error: string }): typeof outcome {
    try {
      this.service.database.transaction(() => {
        if ('error' in outcome) {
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

  cancel(socket: RoomSocket, cid: string): void {
    this.service.use(Requests).cancel(socket, this.running.get(`${socket.id} ${cid}`) ?? '');
  }

  /** What a window has made of an answer to its user belongs to that. */
  report(socket: RoomSocket, memory: PersonaMemory, id: string, news: Pick<PersonaAnswer, 'content' | 'placed'>): void {
    const [question, answer] = memory.turn(id);
    if (!answer || question?.userid !== memory.username) return;
    const { role: _, turn: __, ...kept } = answer;
    memory.answer(id, { ...kept, ...news });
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
    if (!memory.ask(turn, question)) return;
    // Without words it was stopped.
    if (content) memory.answer(turn, { id, content, ...(placed && { placed }), ...(isProblem && { isProblem }) });
    this.tellDone(socket, memory, '', { messages: memory.turn(turn) });
  }

  forget(socket: RoomSocket, memory: PersonaMemory): void {
    memory.forget();
    const { cid, isShared: sharedMemory } = memory;
    const history = { cmd: 'aiconceptbuilder', cid, sharedMemory, messages: [], hasOlder: false, isReset: true };
    for (const reader of this.readersOf(socket, memory)) this.service.rooms.answer(reader, history);
  }

  /** What a model on the user's own machine has to know, which has no other memory. */
  describe(memory: PersonaMemory, { memoryEnabled, recentPlacements }: Pick<PersonaTurn, 'recentPlacements'> & { memoryEnabled: boolean }) {
    const made = this.madeBy(memory, recentPlacements).map(({ cid, label }) => `- ${label} (${cid})`);
    const said = memoryEnabled ? memory.recall(2000).map(({ role, content }) => `${role}: ${content}`) : [];
    return [said.length > 0 && `Said before:\n${said.join('\n')}`, made.length > 0 && `Made on this board:\n${made.join('\n')}`]
      .filter(Boolean)
      .join('\n\n');
  }

  /** Everybody on the board reads along with a shared memory, and nobody else with one's own. */
  private readersOf({ data }: RoomSocket, { projectId, isShared }: PersonaMemory): RoomSocket[] {
    const { username } = data.caller.user;
    return this.service.rooms.joined.filter(
      (other) => other.data.projectId === projectId && (isShared || other.data.caller.user.username === username),
    );
  }

  private tellDone(socket: RoomSocket, memory: PersonaMemory, reqid: string, done: Omit<PersonaDone, 'sharedMemory'>): void {
    const { messages } = done;
    for (const reader of this.readersOf(socket, memory)) {
      const fulldata = { sharedMemory: memory.isShared, ...(reader === socket ? done : { messages }) };
      tell(reader, 'conceptbuilder-done', { sessionID: socket.data.sessionID, cid: memory.cid, reqid, fulldata });
    }
  }

  private async reply(asking: Asking, socket: RoomSocket, turn: PersonaTurn, memory: PersonaMemory): Promise<Outcome> {
    const { question, userPrompt = question, cid, reqid, memoryConfig } = turn;
    const open = memory.proposing;
    const taken = open && takenOf(open, { ...turn, words: userPrompt }, memory.last?.id === open.id);
    if (open && taken) {
      const { role: _, turn: seq, ...answer } = open;
      const titles = taken.map(({ title }) => title);
      if (answer.proposal) memory.answer(memory.questionOf(open), { ...answer, proposal: { ...answer.proposal, taken: titles } });
      const functions = [{ name: 'create', result: { items: taken, ...memory.materialOf(seq) } }];
      return { answer: { content: toldOf({ functions }) }, functions, taken: open };
    }
    if (turn.confirms) return { answer: { content: 'This is no longer open: it has been taken already, or we have moved on.' } };
    const meant = turn.reference ? [] : meantBy(userPrompt, this.madeBy(memory, turn.recentPlacements));
    const reference = meant.length > 0 ? await referenceTo(socket, asking, meant) : turn.reference;
    const heard = { sessionID: socket.data.sessionID, cid, reqid };
    const tellNews = ({ text, step }: Partial<AssistantNews>) => {
      if (text !== undefined) tell(socket, 'conceptbuilder-token', { ...heard, data: text });
      if (step) tell(socket, 'conceptbuilder-step', { ...heard, tool: step.label ?? '', ...step });
    };
    const saidBefore = memoryConfig.memoryEnabled === false ? '' : memory.questions.join('\n');
    // Whether there are pictures is a part of the proposal, so nobody has to be asked before.
    const query = { ...turn, sessionid: '', imageChoice: turn.imageChoice ?? true, ...(reference && { reference }) };
    const picture = async () => (turn.attachedImageUrl ? readPicture(asking, turn.attachedImageUrl) : undefined);
    const ask: Window['ask'] = (name, fields) => askWindow(socket, name, fields, asking.signal);
    const handsFor = (room: number) => {
      const hands = new Hands(asking, query, { ask, tell: (step) => tellNews({ step }), picture }, room);
      // "Three screens for it": what that is was said before.
      const work = async (words: string, content: string) => withCids(await hands.work(words, content || saidBefore), meant);
      return { work };
    };
    const recall = (tokens: number) => (memoryConfig.memoryEnabled === false ? [] : memory.recall(tokens));
    const talker = { model: asking.model, signal: asking.signal, username: memory.username };
    const reply = await this.talking.answer(talker, query, { tell: tellNews, picture, handsFor, place: 'persona', recall });
    return proposalOf(reply) ?? this.talked(asking, reply, turn.modeltype);
  }

  /** An answer in words. One that ends with a question can be answered by a click. */
  private async talked({ model, signal }: Asking, reply: AssistantReply, modeltype: string | undefined): Promise<Outcome> {
    const { functions } = reply;
    const content = toldOf(reply);
    const [, question] = /([^.!?\n]+\?)[\s*_]*$/.exec(content) ?? [];
    if (!question || functions) return { answer: { content }, ...(functions && { functions, said: reply.answer }) };
    const { instructions, examples } = await instructionsOf('clicks');
    const asked = { instructions, examples, words: content.slice(-600), signal, ...(modeltype && { model: modeltype }) };
    const interaction = await model.fill(clicks, asked).then(
      ({ answer }) => interactionOf(answer, content),
      () => undefined,
    );
    signal.throwIfAborted();
    return { answer: { content, ...(interaction && { interaction }) } };
  }

  /** What the persona has made, in the order in which it came. Around several things of one turn lies a section, which comes first. */
  private madeBy(memory: PersonaMemory, placements: PersonaTurn['recentPlacements'] = {}): Made[] {
    const inTurn = ({ turn, placed = [] }: PersonaMessage) =>
      placed.slice(placed.length > 1 ? 1 : 0).map(({ cid, label }) => ({ cid, label, turn, isThere: Object.hasOwn(placements, cid) }));
    const known = memory.page().messages.flatMap(inTurn);
    const others = Object.entries(placements).filter(([cid]) => !known.some((each) => each.cid === cid));
    return [...others.map(([cid, { componentLabel: label }]) => ({ cid, label, turn: 0, isThere: true })), ...known];
  }

  /** Sums up what is too long to be read with each question. */
  private async takeNotes(memory: PersonaMemory, modeltype: string | undefined): Promise<void> {
    const before = memory.notes;
    const turns = memory.since(before.seq);
    const past = turns.slice(0, -keptWhole);
    const last = past.at(-1);
    if (turns.length < noteAfter || !last) return;
    const { instructions, examples } = await instructionsOf('notes');
    const said = past.flatMap((turn) => turn.said.map(({ role, content }) => `${role}: ${String(content).slice(0, 600)}`));
    const content = `Noted before:\n${linesOf(before.summary, before.facts) || 'Nothing'}\n\nSaid since:\n${said.join('\n')}`;
    const request = { instructions, examples, content, words: 'Note what matters.', signal: AbortSignal.timeout(300_000) };
    const { answer } = await this.service.use(Requests).model.fill(notes, { ...request, ...(modeltype && { model: modeltype }) });
    memory.note({ ...answer, seq: last.seq });
  }
}

const tell = <Name extends keyof PersonaNews>(socket: RoomSocket, event: Name, news: HeardOf<Name>) =>
  (socket.emit as (event: string, name: string, news: object) => boolean)(event, '', news);

/** What is to be made is shown first, so that the user can choose. */
function proposalOf({ functions = [] }: AssistantReply): Outcome | undefined {
  const call = functions.find(({ name }) => name === 'create' || name === 'plan');
  if (!call) return undefined;
  const { items, canDraw = false, title = '', ...material } = call.result as WindowCalls['plan'];
  const content = items.length === 1 ? 'I would make this for you:' : `I would make these ${items.length} things for you:`;
  return { answer: { content, proposal: { title, items, canDraw } }, material };
}

/** A change is about what was meant, whatever is selected by then. */
function withCids(done: Done | undefined, meant: readonly Made[]): Done | undefined {
  if (meant.length === 0 || !done?.functions) return done;
  const cids = meant.map(({ cid }) => cid);
  const functions = done.functions.map((call) => (call.name === 'change' ? { ...call, result: { ...Object(call.result), cids } } : call));
  return { ...done, functions };
}

/** What the things say that are meant, as the window has them now. */
async function referenceTo(socket: RoomSocket, { signal }: Asking, meant: readonly Made[]) {
  const { ok, words } = await askWindow(socket, 'referencedata', { cids: meant.map(({ cid }) => cid) }, signal);
  const labels = meant.map(({ label }) => label).join('\n');
  return { componentData: '', words: ok && typeof words === 'string' && words ? words : labels };
}

function interactionOf({ type, options: given, min, max, unit }: z.output<typeof clicks>, asked: string): Interaction | undefined {
  if (type === 'none') return undefined;
  if (type === 'confirm') return { type };
  if (type === 'number') return { type, ...(max > min && { min, max }), ...(unit && { unit }) };
  const options = listedIn(asked, given);
  return options.length > 1 ? { type, options } : undefined;
}

/** Those that a text names one after the other. A small model also takes single words of a question for answers. */
function listedIn(text: string, options: readonly string[]): readonly string[] {
  const places = [...new Set(options)].map((option) => ({ option, start: text.toLowerCase().lastIndexOf(option.toLowerCase()) }));
  const found = places.filter(({ start }) => start >= 0).sort((one, other) => one.start - other.start);
  const isNextTo = ({ option, start }: (typeof found)[number], next = start) =>
    text
      .slice(start + option.length, next)
      .split(/\s+/)
      .filter(Boolean).length <= 3;
  return found.every((each, index) => isNextTo(each, found[index + 1]?.start)) ? found.map(({ option }) => option) : [];
}
