/*
 * Runs CodeSessions with a scripted agent in a real process and temporary folder, and checks what
 * a window hears and which files appear. The prompts spell out the steps the agent is to take,
 * such as running a command or writing a file. Tests answer its questions through `take`, as a
 * window would, and wait for events because the agent works in its own time. The last two tests
 * call the helpers for edits and forms directly, without a process.
 */
import { existsSync } from 'node:fs';
import { mkdtemp, readFile, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import type { CodeEvent } from '#contract/ai/agent-frames.ts';
import { CodeSessions, type CodeWindow } from './CodeSessions.ts';
import { questionsOf } from './questions.ts';
import { shownCall } from './tool-calls.ts';

const coder = `node ${join(import.meta.dirname, '..', '..', 'tests', 'harness', 'scripted-coder.mjs')}`;

/** A window that remembers what it hears. */
class Window implements CodeWindow {
  /**
   * Tests set this to false to play a lost connection.
   */
  isOpen = true;
  readonly events: CodeEvent[] = [];

  tellCode(_sid: string, event: CodeEvent): void {
    this.events.push(event);
  }

  heard<Name extends CodeEvent['e']>(name: Name): Promise<Extract<CodeEvent, { e: Name }>> {
    return vi.waitFor(() => {
      // Gives the latest event of that name, which may be one that was there before the call.
      const found = this.events.findLast(({ e }) => e === name);
      if (!found) throw new Error(`No ${name} in ${JSON.stringify(this.events)}`);
      return found as Extract<CodeEvent, { e: Name }>;
    }, 30_000);
  }
}

async function start() {
  const folder = await mkdtemp(join(tmpdir(), 'quazel-code-'));
  const sessions = new CodeSessions<Window>({ command: coder, folder });
  onTestFinished(() => sessions.endAll());
  // Project and session id are the same each time, so a second window takes over the running agent
  // instead of starting another.
  const open = (window: Window, resume: string | null = null) =>
    sessions.take(window, 'p', { t: 'code-open', sid: 's', resume, repo: null });
  const window = new Window();
  open(window);
  // A prompt sent before the session exists would be dropped.
  await window.heard('ready');
  return { folder, sessions, window, open };
}

test('a command runs once its user has allowed it, and for the session only that very one', async () => {
  const { folder, sessions, window } = await start();
  const prompt = (text: string) => sessions.take(window, 'p', { t: 'code-prompt', sid: 's', text });
  const answer = (reqId: string, behavior: 'allow' | 'deny', scope?: 'session') =>
    sessions.take(window, 'p', { t: 'code-answer', sid: 's', reqId, behavior, ...(scope && { scope }) });
  // The first command comes twice and the other one once, so three steps should lead to only two
  // questions.
  prompt('Run `echo x >> a`. Run `echo x >> a`. Run `echo x >> b`');
  const first = await window.heard('ask');
  expect([first.kind, first.tool, first.input, existsSync(join(folder, 'a'))]).toEqual([
    'permission',
    'Bash',
    { command: 'echo x >> a' },
    false,
  ]);
  answer(first.reqId, 'allow', 'session');
  const second = await vi.waitFor(async () => {
    const ask = await window.heard('ask');
    // The first question is still the latest for a while; this fails until the second has come,
    // and so makes `waitFor` try again.
    expect(ask.input).toEqual({ command: 'echo x >> b' });
    return ask;
  }, 30_000);
  // Two lines show that the repeated command ran as well, without a question of its own.
  expect(await readFile(join(folder, 'a'), 'utf8')).toBe('x\nx\n');
  answer(second.reqId, 'deny');
  expect(await window.heard('result')).toMatchObject({ ok: true, interrupted: false });
  expect(existsSync(join(folder, 'b'))).toBe(false);
});

test('edits are allowed together, but none outside of the folder or of an unnamed file; a plan is asked for each time', async () => {
  const { folder, sessions, window } = await start();
  const outside = `${basename(folder)}-outside`;
  // One link leads to a folder that exists outside, the other to a file that does not exist yet.
  // Both lie within the folder by name only.
  await symlink(tmpdir(), join(folder, 'out'));
  await symlink(join(tmpdir(), outside), join(folder, 'new'));
  // Six answers for seven steps: allowing a for the session covers b too. The other writes, the
  // patch and the plan are each asked about and denied.
  const answers = ['allow', 'deny', 'deny', 'deny', 'deny', 'deny'] as const;
  sessions.take(window, 'p', {
    t: 'code-prompt',
    sid: 's',
    text: `Write a: 1. Write b: 2. Write ../${outside}: 3. Write out/${outside}: 5. Write new: 6. Patch c: 4. Plan: more`,
  });
  for (const [index, behavior] of answers.entries()) {
    // Picks the question by its position, because each comes only after the one before it was
    // answered.
    const ask = await vi.waitFor(
      () => window.events.filter(({ e }) => e === 'ask')[index] ?? Promise.reject(new Error('Not asked')),
      30_000,
    );
    if (ask.e === 'ask') sessions.take(window, 'p', { t: 'code-answer', sid: 's', reqId: ask.reqId, behavior, scope: 'session' });
  }
  await window.heard('result');
  // Content "2" is missing, as b was written without a question. The patch has an empty input,
  // since it names no file.
  expect(window.events.flatMap((event) => (event.e === 'ask' ? [[event.kind, event.input]] : []))).toEqual([
    ['permission', { content: '1' }],
    ['permission', { content: '3' }],
    ['permission', { content: '5' }],
    ['permission', { content: '6' }],
    ['permission', {}],
    ['plan', { plan: 'more' }],
  ]);
  expect([existsSync(join(folder, 'b')), existsSync(join(folder, '..', outside))]).toEqual([true, false]);
});

test('a window that comes back hears what it has missed, and the earlier one has no say any more', async () => {
  const { folder, sessions, window, open } = await start();
  sessions.take(window, 'p', { t: 'code-prompt', sid: 's', text: 'Run `touch a`' });
  const { reqId } = await window.heard('ask');
  // What the agent says from now on is kept but not sent. `leave` then starts the timer that would
  // end the session, and opening it in the next window clears that.
  window.isOpen = false;
  sessions.leave(window);
  const next = new Window();
  open(next, (await window.heard('ready')).session);
  expect(await next.heard('ready')).toMatchObject({ isRunning: true, open: [reqId] });
  expect((await next.heard('ask')).reqId).toBe(reqId);
  // The earlier window no longer has the session, so its answer is ignored. Were it heard, the
  // file would be made before the stop.
  sessions.take(window, 'p', { t: 'code-answer', sid: 's', reqId, behavior: 'allow' });
  sessions.take(next, 'p', { t: 'code-stop', sid: 's' });
  expect(await next.heard('result')).toMatchObject({ interrupted: true });
  expect(existsSync(join(folder, 'a'))).toBe(false);
});

test('a window whose connection was lost unnoticed hears the rest, and nothing twice', async () => {
  const { sessions, window } = await start();
  const heard = () => window.events.flatMap((event) => (event.e === 'text' ? event.add : [])).join('');
  sessions.take(window, 'p', { t: 'code-prompt', sid: 's', text: 'Say one. Ask me. Say two' });
  const { reqId } = await window.heard('ask');
  // How many events the window has heard up to and including the question.
  const { length } = window.events;
  sessions.take(window, 'p', { t: 'code-answer', sid: 's', reqId, behavior: 'deny' });
  await window.heard('result');
  // As if all since the question had been lost.
  window.events.length = length;
  // The window counted as open throughout, so the sessions believe that all was sent. Only `heard`
  // reveals the gap: with 12 events told and 7 heard, the last 5 are sent again.
  sessions.take(window, 'p', { t: 'code-open', sid: 's', resume: null, repo: null, heard: length });
  expect(await window.heard('result')).toMatchObject({ ok: true });
  // Anchored at both ends, so that a lost piece fails as much as a repeated one.
  expect(heard()).toMatch(/^You said: Say one\. You want .+\. You said: Say two\. $/);
});

test('an agent that cannot start says why', async () => {
  const sessions = new CodeSessions<Window>({ command: 'echo "No such model" >&2; exit 3', folder: tmpdir() });
  const window = new Window();
  sessions.take(window, 'p', { t: 'code-open', sid: 's', resume: null, repo: null });
  // The command writes its reason to standard error and exits before any session exists.
  expect((await window.heard('end')).error).toContain('No such model');
});

test('an edit shows the lines that differ, and a file that is new all of them', () => {
  const lines = Array.from({ length: 100 }, (_, index) => `line ${index}`);
  const changed = lines.with(50, 'other').join('\n');
  const call = (oldText: string | null, newText: string) =>
    shownCall({ toolCallId: 'c', kind: 'edit', content: [{ type: 'diff', path: '/w/src/a.ts', oldText, newText }] }, '/w');
  expect(call(lines.join('\n'), changed)).toMatchObject({
    name: 'Edit',
    summary: 'src/a.ts',
    input: { old_string: 'line 48\nline 49\nline 50\nline 51\nline 52', new_string: 'line 48\nline 49\nother\nline 51\nline 52' },
  });
  // An old text of null means that there was no file before, so it becomes a Write with the full
  // content.
  expect(call(null, 'a\nb')).toMatchObject({ name: 'Write', input: { content: 'a\nb' } });
});

test('answers become what the fields of the agent’s form expect', () => {
  // The first title has a comma of its own, so splitting the answer at commas would give three
  // parts instead of two choices.
  const items = { anyOf: ['Red, green', 'Blue'].map((title, index) => ({ const: String(index), title })) };
  const properties = {
    colors: { type: 'array', items },
    many: { type: 'integer', title: 'How many?' },
    sure: { type: 'boolean', title: 'Sure?' },
  };
  const request = { mode: 'form', sessionId: 's', message: 'Which?', requestedSchema: { type: 'object', properties } };
  const questions = questionsOf(request as never) ?? [];
  // The form's constants "0" and "1" come back instead of the titles, and the other answers become
  // a number and a boolean. The first field has no title, so its name serves as the question.
  expect(questions.map(({ question, read }, index) => [question, read(['Red, green, Blue', '3', 'Yes'][index] ?? '')])).toEqual([
    ['colors', ['0', '1']],
    ['How many?', 3],
    ['Sure?', true],
  ]);
});
