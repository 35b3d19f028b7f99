/*
 * Uses a command of the user as a language model: each question starts a new process, the prompt
 * goes to its input and its output is the answer. Filling a form collects the whole output, checks
 * it and asks a second time if needed; talking hands the text on as it comes. Both write pictures
 * to a temporary folder first, name the files in the prompt and delete the folder afterwards.
 */
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import type { ModelMessage } from 'ai';
import { z } from 'zod';
import { check, type FillRequest, Model, type ModelEvent, type TalkRequest, withContent } from '#service/ai/model/Model.ts';
import { ModelRefusal } from '#service/ai/model/problems.ts';
import { Refusal } from '#service/Refusal.ts';
import { endCommand, startCommand } from './user-command.ts';

/** An agent that the user starts by a command. It reads what is asked from its standard input and answers on the standard output. */
export class CommandModel extends Model {
  constructor(
    private readonly command: string,
    /** The address of the board's tools, if the agent may use them. */
    private readonly tools = '',
  ) {
    super({ QZ_AI: 'off' });
  }

  /**
   * A new model with the same command, so this one keeps the address it has.
   */
  withTools(address: string): CommandModel {
    return new CommandModel(this.command, address);
  }

  override async list(): Promise<readonly string[]> {
    // The first word without its folders: "/opt/bin/helper --fast" is listed as "helper".
    return [basename(this.command.trim().split(/\s/)[0] ?? '')];
  }

  /**
   * Resolves at once, without starting the command.
   */
  override async check(): Promise<void> {}

  /** Agents that are called by a command hold more than any board. */
  override async context(): Promise<number> {
    return 100_000;
  }

  override async limit(): Promise<number> {
    return this.context();
  }

  /**
   * A process remembers nothing of an earlier one, so form, examples and question all go into one
   * prompt. An answer that does not fit the shape gets one more try; after that it fails as
   * unusable.
   */
  override async fill<Answer>(shape: z.ZodType<Answer>, request: FillRequest): Promise<Answer> {
    const { instructions, examples = [], signal, pictures = [] } = request;
    const shown = examples.map((example) => `${withContent(example)}\n\n${JSON.stringify(example.answer)}`);
    const form = `Answer with JSON of this schema and nothing else. Use no tools.\n${JSON.stringify(z.toJSONSchema(shape))}`;
    const prompt = [instructions, form, ...shown.map((text) => `An example:\n\n${text}`), 'Now answer this:', withContent(request)].join(
      '\n\n',
    );
    // Both tries run inside, because the second prompt names the same picture files.
    return this.withPictures(pictures, async (files) => {
      const said = await this.say(prompt + files, signal);
      // This is the imported function, not the method of that name. Testing for the key lets an
      // answer such as false or 0 count.
      const first = check(shape, said);
      if ('answer' in first) return first.answer;
      // Repeats the whole prompt with the failed answer and at most 500 characters of the reason.
      const again = `${prompt}${files}\n\nYou have answered this, which cannot be used:\n${said}\n\n${first.reason.slice(0, 500)}`;
      const second = check(shape, await this.say(again, signal));
      if ('answer' in second) return second.answer;
      throw new ModelRefusal('unusable');
    });
  }

  override async *talk({ instructions, history, signal }: TalkRequest): AsyncGenerator<ModelEvent> {
    const pictures = history.flatMap(({ content }) =>
      Array.isArray(content) ? content.flatMap((part) => (part.type === 'image' ? [part.image] : [])) : [],
    );
    const folder = await keep(pictures);
    try {
      const prompt = [instructions, ...history.map(turnOf)].join('\n\n') + filesIn(folder, pictures.length);
      // The finally below also runs when the listener stops early, so the folder goes then too.
      for await (const text of this.run(prompt, signal)) yield { type: 'text', text };
    } finally {
      if (folder) await rm(folder, { recursive: true, force: true });
    }
  }

  private async withPictures<Result>(pictures: readonly unknown[], work: (files: string) => Promise<Result>): Promise<Result> {
    const folder = await keep(pictures);
    try {
      return await work(filesIn(folder, pictures.length));
    } finally {
      if (folder) await rm(folder, { recursive: true, force: true });
    }
  }

  private async say(prompt: string, signal: AbortSignal): Promise<string> {
    let answer = '';
    for await (const text of this.run(prompt, signal)) answer += text;
    return answer;
  }

  /** What is asked never comes into the command. */
  private async *run(prompt: string, signal: AbortSignal): AsyncGenerator<string> {
    // A listener added to a signal that is already aborted would not be called, so this is checked
    // before anything starts.
    signal.throwIfAborted();
    const agent = startCommand(this.command, { env: { ...process.env, QZ_BOARD_TOOLS: this.tools } });
    const { stdin, stdout, stderr } = agent;
    const end = () => endCommand(agent);
    signal.addEventListener('abort', end, { once: true });
    let problem = '';
    stderr.setEncoding('utf8').on('data', (text: string) => {
      // Keeps the last 500 characters for the message. Reading it also matters by itself: a full
      // pipe would stall the agent.
      problem = (problem + text).slice(-500);
    });
    // Listens before the output is read, so the end cannot be missed. A command that cannot be
    // started counts as -1.
    const ended = new Promise<number | null>((resolve) => {
      agent.once('error', () => resolve(-1));
      agent.once('close', resolve);
    });
    // One that has heard enough may close its input.
    stdin.on('error', () => {}).end(prompt);
    try {
      for await (const text of stdout.setEncoding('utf8')) yield String(text);
      const code = await ended;
      // An aborted agent also ends without code 0. Checking the signal first reports the abort and
      // not an error of the agent.
      signal.throwIfAborted();
      // Shows the last line of the problem: "warning\nno key\n" gives "no key".
      if (code !== 0) throw new Refusal(`Your agent has ended with an error. ${problem.trim().split('\n').at(-1) ?? ''}`.trim());
    } finally {
      signal.removeEventListener('abort', end);
      // Reached as well when the reader stops before the output ends, so that the process does not
      // run on.
      end();
    }
  }
}

function turnOf({ role, content }: ModelMessage): string {
  // Parts without text, such as pictures, are left out here; talk gathers those itself.
  const words = Array.isArray(content) ? content.flatMap((part) => ('text' in part ? part.text : [])).join('\n') : content;
  return `${role === 'assistant' ? 'You said' : 'The user says'}:\n${words}`;
}

/** An agent reads pictures from files. */
async function keep(pictures: readonly unknown[]): Promise<string> {
  // The empty name means that there is no folder: callers then delete nothing, and filesIn adds
  // nothing to the prompt.
  if (pictures.length === 0) return '';
  const folder = await mkdtemp(join(tmpdir(), 'quazel-pictures-'));
  const isData = (picture: unknown): picture is Uint8Array => picture instanceof Uint8Array;
  await Promise.all(pictures.filter(isData).map((picture, index) => writeFile(join(folder, `${index + 1}.png`), picture, { mode: 0o600 })));
  return folder;
}

/**
 * Counts from 1 as keep does, so two pictures are named 1.png and 2.png. The two must change
 * together.
 */
const filesIn = (folder: string, count: number): string =>
  folder &&
  `\n\nThe pictures are in these files: ${Array.from({ length: count }, (_, index) => join(folder, `${index + 1}.png`)).join(', ')}`;
