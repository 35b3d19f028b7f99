/*
 * Serves an agent the tools of one board over HTTP. An address is opened for a turn, and a request
 * to it is answered from three sources: the table of tools here, the drawing registry, and what
 * the page of the board lends. Calls are checked against a schema, shown to the user as a step,
 * mostly carried out by the board itself, and turned into text for the agent. The origin has to be
 * set before the first address is opened, since addresses are built from it and cut by its length
 * again.
 */
import { randomUUID } from 'node:crypto';
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { z } from 'zod';
import { answerCalls, type ToolAnswer, withPreview } from '#app/agents/answer-calls.ts';
import { MINDCOVE_MCP_REGISTRY as drawing } from '#app/agents/mindcove-mcp.ts';
import type { AgentTool, Arguments, ToolEnvelope } from '#app/agents/ToolRegistry.ts';
import { artifactFiles, type PlanPick } from '#contract/ai/agent-frames.ts';
import { planning } from '#contract/ai/hands.ts';
import { thingOf } from '#contract/ai/things.ts';
import { details, labels } from '#service/ai/assistant/converse.ts';
import { showStep } from '#service/ai/assistant/Window.ts';
import { modelInstructions } from '#service/ai/writers.ts';
import { type AgentTurn, cidOf, pageTools, tellAll, usePageTool } from './page-tools.ts';

/**
 * The shape serves twice: the agent reads it as JSON schema, and arguments are parsed by it before
 * run gets them.
 */
interface BoardTool {
  readonly description: string;
  readonly shape: z.ZodType;
  /** What the user sees while it runs. */
  readonly label: string;
  /** What the user reads beside that; usually the first text that it is given. */
  detail?(given: { readonly title?: string }): string;
  /** The tool needs the service, which a local file has not. */
  readonly isOnline?: boolean;
  /**
   * Taking never lets tools with different arguments stand in one table. The cast in useTool holds
   * because the tool's own shape has parsed the value by then.
   */
  run(turn: AgentTurn, given: never): Promise<unknown>;
}

/**
 * Returns what it is given. It is there for the types: the arguments of run are inferred from the
 * shape beside it, so the two cannot drift apart.
 */
const tool = <Shape extends z.ZodType>(
  described: Omit<BoardTool, 'run' | 'shape'> & { readonly shape: Shape; run(turn: AgentTurn, given: z.output<Shape>): Promise<unknown> },
): BoardTool => described;

const url = z.object({ url: z.string() });
/**
 * The tools made here differ in the op that the board is sent. They need the service, so a local
 * file is not offered them.
 */
const web = (description: string, label: string, op: string) =>
  tool({
    description,
    label,
    shape: url,
    isOnline: true,
    run: ({ board, signal }, { url }) => board.call('web', { op, url }, signal),
  });
/** What an agent can do on a board besides drawing. */
const tools: Readonly<Record<string, BoardTool>> = {
  read_board: tool({
    description: 'Tells what stands on the board now. Each thing has a number, by which other tools take it.',
    label: 'Reading the board',
    shape: z.object({}),
    run: tellAll,
  }),
  convert_component: tool({
    description: 'Has something else made of what a thing holds, beside it. Without "to" it says what that can be.',
    label: 'Converting',
    shape: z.object({ id: z.int(), to: z.string().default(''), wish: z.string().default('').describe('What else to mind') }),
    // The agent knows things by number, the board by cid, so the number is translated before the
    // call. The wish travels under the name words.
    run: async (turn, { id, to, wish: words }) => turn.board.call('convert', { cid: await cidOf(turn, id), to, words }, turn.signal),
  }),
  make_artifact: tool({
    description:
      'Makes an artifact, a small application that the team uses on the board, from the files that you write. Called without files it says how one is written, or with an id what is stored there. With "merge" the files that you leave out stay as they are.',
    label: 'Making an artifact',
    isOnline: true,
    shape: z.object({
      // The user reads the first text beside the label.
      title: z.string().default('').describe('What it is, in a few words'),
      id: z.int().optional().describe('The number of the artifact that is to change'),
      merge: z.boolean().default(false),
      files: artifactFiles.default({}),
    }),
    // What was left out decides what happens. Files given: they are written, into a present
    // artifact if there is an id. An id alone, as in { id: 3 }: what is stored there is read.
    // Neither: the instructions for writing one come back, without a call to the board.
    async run(turn, { id, merge, files }) {
      const { board, signal } = turn;
      const cid = id === undefined ? undefined : await cidOf(turn, id);
      if (Object.keys(files).length > 0) return board.call('artifact', { merge, files, ...(cid && { cid }) }, signal);
      if (cid) return board.call('read-artifact', { cid }, signal);
      return (await modelInstructions('artifact')).instructions;
    },
  }),
  plan_board: tool({
    description:
      'Plans several things for the board. The user picks from them, and those are made together in one section. Use it for anything larger.',
    label: 'Planning',
    shape: planning,
    run: plan,
  }),
  fetch_webpage: web('Reads the text of a web page.', 'Reading page', 'fetch'),
  extract_website_styles: web('Reads the colours, fonts and look of a web site.', 'Extracting styles', 'styles'),
  extract_website_images: web('Lists the pictures of a web page.', 'Finding images', 'images'),
  generate_image: tool({
    description: 'Has a picture drawn and puts it onto the board.',
    label: 'Drawing a picture',
    shape: z.object({ prompt: z.string().min(1) }),
    isOnline: true,
    run: ({ board, signal }, { prompt }) => board.call('server-gen', { label: 'picture', prompt }, signal),
  }),
  generate_media: tool({
    description: 'Has a sound, a filmed clip or a 3D model made and puts it onto the board. It takes minutes.',
    label: 'Making a file',
    // The user reads the first text beside the label.
    shape: z.object({ prompt: z.string().min(1), makes: z.enum(['sound', 'clip', 'model3d']) }),
    isOnline: true,
    run: ({ board, signal }, { makes, prompt }) => board.call('server-gen', { label: thingOf(makes).label, prompt, makes }, signal),
  }),
};

/**
 * Asks the board twice: first for the user's pick, then to make what was picked. Both lists of the
 * pick go by the position in items. With three items, items [0, 2] and itemImages [true, false,
 * false], the first is made with pictures, the third without, and the second is dropped. With auto
 * all items are kept, but pictures still need their own true.
 */
async function plan({ board, signal }: AgentTurn, { title: boardTitle, items }: z.output<typeof planning>): Promise<unknown> {
  const pick = (await board.call('plan-pick', { boardTitle, items }, signal)) as PlanPick;
  if ('cancelled' in pick) return 'The user wants none of this.';
  const chosen = items.flatMap((item, index) =>
    'auto' in pick || pick.items.includes(index) ? { ...item, withPictures: 'itemImages' in pick && pick.itemImages[index] === true } : [],
  );
  // A pick that leaves nothing ends like a cancelled one, so the board is not asked to make an
  // empty section.
  return chosen.length > 0 ? board.call('make', { boardTitle, items: chosen }, signal) : 'The user wants none of this.';
}

/** The tools of the boards on which an agent works, each turn at an address of its own, which nobody else knows. */
export class BoardTools {
  /**
   * By path, without the origin, because that is what a request is looked up by.
   */
  private readonly turns = new Map<string, AgentTurn>();
  /** Set once the server listens. */
  origin = '';

  /** Opens an address with the tools of a turn's board, until the turn ends. */
  open(turn: AgentTurn): string {
    const path = `/tools/${randomUUID()}`;
    this.turns.set(path, turn);
    // A turn that is aborted takes its address along, even if close is not called.
    turn.signal.addEventListener('abort', () => this.turns.delete(path), { once: true });
    return this.origin + path;
  }

  /**
   * Takes the whole address as open returned it. With an origin of 21 characters, the rest from
   * there on is the path. Closing one that is already gone does nothing.
   */
  close(address: string): void {
    this.turns.delete(address.slice(this.origin.length));
  }

  /**
   * The path alone decides whose board is meant: an unknown or closed one gets 404, and anything
   * but POST gets 405. The lists of tools are put together anew for each request.
   */
  async answer(request: Request): Promise<Response> {
    const turn = this.turns.get(new URL(request.url).pathname);
    if (!turn) return new Response(null, { status: 404 });
    if (request.method !== 'POST') return new Response(null, { status: 405, headers: { allow: 'POST' } });
    // A tool that says nothing about the service is offered everywhere; one that needs it is left
    // out for a local file.
    const isOffered = ({ isOnline = false }: { readonly isOnline?: boolean }) => !isOnline || !turn.board.isFile;
    const own = Object.entries(tools).filter(([, each]) => isOffered(each));
    const drawn = drawing.getToolDefinitions().filter(({ name }) => isOffered(drawing.find(name) ?? {}));
    const lent = await pageTools(turn);
    const described = [
      ...own.map(([name, { description, shape }]) => ({ name, description, shape })),
      ...lent.map(([name, { description, inputSchema: shape }]) => ({ name, description, shape })),
    ];
    const definitions = described.map(({ shape, ...definition }) => {
      // Described as input, a field with a default is not required, so an agent may leave out "to"
      // or "wish". Parsing fills them in later.
      const { $schema: _, ...inputSchema } = z.toJSONSchema(shape, { io: 'input' });
      return { ...definition, inputSchema };
    });
    return answerCalls(request, {
      name: 'Quazel board',
      instructions: 'The board that the user has open. Each drawing comes into free room, and one undo takes it back.',
      tools: [...definitions, ...drawn],
      // Looks in the same filtered lists that were described, so a tool that was not offered
      // cannot be called by its name either. Where names collide, the table here wins over the
      // page, and the page over the drawing tools.
      call: (name, args) => {
        const [, found] = own.find(([each]) => each === name) ?? [];
        const [, page] = lent.find(([each]) => each === name) ?? [];
        const pencil = drawn.some((each) => each.name === name) ? drawing.find(name) : undefined;
        if (found) return useTool(turn, found, args);
        // A tool of the page is dressed as a BoardTool, so that it takes the same way through
        // useTool. Beside its label stands the title from the arguments, or else the detail known
        // for that name.
        if (page) {
          const run = (_: AgentTurn, given: never) => usePageTool(turn, page, given);
          const label = labels[name] ?? 'Working on the board';
          const detail = ({ title = details[name] ?? '' }) => title;
          return useTool(turn, { ...page, shape: page.inputSchema, label, detail, run }, args);
        }
        return pencil && draw(turn, pencil, args);
      },
    });
  }
}

/**
 * An empty string counts as a text too: make_artifact without a title shows nothing there, as its
 * default '' comes first. The order of fields in a shape therefore matters.
 */
const firstText = (given: object): string => String(Object.values(given).find((value) => typeof value === 'string') ?? '');

async function useTool(
  turn: AgentTurn,
  { shape, label, run, detail = firstText }: BoardTool,
  args: Arguments,
): Promise<string | ToolAnswer> {
  // Parsed before the step is shown, so arguments that cannot be used fail without the user seeing
  // a step.
  const given = read(shape, args);
  const work = () => run(turn, given as never);
  const answer = await showStep(turn, label, detail(Object(given)), work);
  return told(answer);
}

/** A board may show what it tells of. */
function told(answer: unknown): string | ToolAnswer {
  if (typeof answer === 'string') return answer;
  // Object() turns null and undefined into an empty object, which can be taken apart without an
  // error.
  const { text, looks } = Object(answer);
  return typeof text === 'string' ? withPreview(text, looks) : JSON.stringify(answer);
}

async function draw(turn: AgentTurn, pencil: AgentTool, args: Arguments): Promise<string | ToolAnswer> {
  const { board, signal } = turn;
  // A wireframe without nodes, or with an empty list, is a question for the widgets that exist. It
  // is answered from a text file, before the shape could reject it, and nothing is drawn.
  const asksForWidgets = pencil.mcpToolName === 'render_wireframe' && !(Array.isArray(args.nodes) && args.nodes.length > 0);
  if (asksForWidgets) return readFile(join(import.meta.dirname, '..', 'pages', 'wireframe-widgets.txt'), 'utf8');
  const given = read(pencil.shape, drawing.sanitizeFlowData(args)) as Arguments;
  // Tools that turn HTML into a drawing send the page itself; the registry maps the others from
  // their checked arguments.
  const gdata = pencil.clientIsHtmlConversion ? screenOf(pencil, given) : drawing.mapToolToGdata(pencil.mcpToolName, given);
  const label = pencil.clientPrompt;
  const isOnline = pencil.isOnline === true;
  // The aitype comes last, so that of the tool replaces one already in gdata.
  const draw = () => board.call('draw', { label, isOnline, gdata: { ...gdata, aitype: pencil.clientAitype } }, signal);
  return told(await showStep(turn, 'Drawing', label, draw));
}

/** The board measures the page itself. */
function screenOf({ clientAitype: aitype, clientComp: comp }: AgentTool, { html, title, device = 'desktop' }: Arguments): ToolEnvelope {
  // An empty title falls through as a missing one does. With no title and a page called
  // "Untitled", the name becomes "Screen".
  const wireframeTitle = title || htmlDocTitle(String(html)) || 'Screen';
  return { aitype, ...(comp && { comp }), apptype: device, data: { html, wireframeTitle, title: wireframeTitle } };
}

/**
 * Gives back the parsed value, with defaults filled in. Otherwise it throws an error that lists
 * what did not fit.
 */
function read<Answer>(shape: z.ZodType<Answer>, args: unknown): Answer {
  const { data, error } = shape.safeParse(args);
  if (error) throw new Error(`These arguments cannot be used:\n${z.prettifyError(error)}`);
  return data;
}

/** What a page calls itself, unless that says nothing. */
export function htmlDocTitle(html: string): string {
  // Takes the first title element, also over several lines, and joins its white space: "\n My
  // Shop " becomes "My Shop".
  const title = (/<title[^>]*>([\s\S]*?)<\/title>/i.exec(html)?.[1] ?? '').replaceAll(/\s+/g, ' ').trim();
  return title.length > 40 || saysNothing.test(title) ? '' : title;
}

/**
 * Matches whole titles, in upper or lower case: "Home" is dropped, "Home garden" stays.
 */
const saysNothing = /^(?:document|untitled|title|page|home page|wireframe|mockup|screen|prototype|app|home|index)$/i;
