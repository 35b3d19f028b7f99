/*
 * Checks the helpers behind the session view by passing in plain values and comparing what they
 * return. Tables of cases fix where the input of a tool is cut off, and which words stand for a
 * command's origin, a finished turn or a settled request. Where a helper takes a flag for the
 * public view, the cases also fix that names are left out there.
 */
import { expect, test } from 'vitest';
import type { AskItem, ResultItem, SessionItem } from '#contract/powerups/code-session/record.ts';
import { inputView, toolName } from './inputs.ts';
import { permissionAnswer, resultText } from './items.ts';
import { commandKind } from './PromptMenu.ts';
import { answerLine } from './Questions.ts';

/**
 * No line break follows the last line, so splitting the text again gives exactly the requested
 * count.
 */
const lines = (count: number) => Array.from({ length: count }, (_, index) => `l${index}`).join('\n');
/**
 * Both limits of a MultiEdit are exceeded here: of 8 edits the first 6 are shown, and of 20
 * removed lines the first 12, which makes 6 × 12 = 72 removed and 6 × 1 = 6 added lines.
 */
const edits = Array.from({ length: 8 }, () => ({ old_string: lines(20), new_string: 'x' }));

test.each([
  ['Edit', { old_string: lines(50), new_string: 'a\nb' }, { '-': 40, '+': 2 }],
  ['MultiEdit', { edits }, { '-': 72, '+': 6 }],
  ['Write', { content: lines(80) }, { '+': 60 }],
])('%s shows the beginning of what it changes', (tool, input, counts) => {
  const view = inputView(tool, input, 'a.ts');
  // A view without lines counts as empty, so a tool that wrongly gave a text would fail on the
  // counts and not on a type error.
  const shown = view && 'lines' in view ? view.lines : [];
  expect(Object.fromEntries(Object.keys(counts).map((sign) => [sign, shown.filter((line) => line.sign === sign).length]))).toEqual(counts);
});

test('any other tool shows what it was given, in 3000 letters', () => {
  expect(inputView('Bash', { command: 'ls' })).toEqual({ detail: '$ ls' });
  expect(inputView('Read', {})).toBeUndefined();
  // The formatted JSON is longer than 3000 letters, so it is cut there and the ellipsis makes it
  // 3001.
  const view = inputView('Read', { path: 'x'.repeat(4000) });
  expect(view && 'detail' in view && view.detail).toMatch(/^\{\n {2}"path": "x+…$/);
  expect(view && 'detail' in view && view.detail.length).toBe(3001);
  expect(toolName('mcp__quazel__search_board')).toBe('Search board');
});

test.each([
  [{ builtin: true, description: 'x (user)' }, 'Built in'],
  [{ description: 'Mine (user) ' }, 'Personal skill'],
  [{ description: 'Ours (project)' }, 'Repo skill'],
  [{ description: 'From (plugin tools)' }, 'Plugin'],
  [{ description: 'From (tools:review)' }, 'Plugin'],
  [{ description: 'Of (somebody)' }, 'somebody'],
  [{ description: 'Plain' }, ''],
])('%j comes from %s', (command, kind) => expect(commandKind(command)).toBe(kind));

/**
 * The cast checks nothing, so a case needs to give just the fields that the tested function reads.
 */
const item = <Kind extends SessionItem['k']>(fields: object) => fields as Extract<SessionItem, { k: Kind }>;

// 400 ms would round to 0 and is raised to 1 second, while 61.6 seconds round to 62.
test.each<[Partial<ResultItem>, string]>([
  [{ ok: true, durationMs: 400 }, 'Done in 1s'],
  [{ ok: true, durationMs: 61_600 }, 'Done in 62s'],
  [{ ok: false, interrupted: true }, 'Stopped'],
  [{ ok: false }, 'The turn ended with an error'],
])('the end of a turn: %j', (result, text) => expect(resultText(item<'result'>(result))).toBe(text));

test.each<[Partial<AskItem>, boolean, string]>([
  [{ state: 'allowed', by: 'Ada', scope: 'session' }, false, 'Ada allowed this for this session'],
  [{ state: 'allowed', by: 'Ada' }, true, 'The host allowed this'],
  [{ state: 'denied', kind: 'plan' }, false, 'The host asked to keep planning'],
  [{ state: 'stale' }, false, 'No longer needed'],
])('what became of a request: %j', (ask, isPublic, text) => expect(permissionAnswer(item<'ask'>(ask), isPublic)).toBe(text));

test('visitors do not read who has answered', () => {
  const answered = item<'ask'>({ state: 'answered', by: 'Ada', answers: { a: 'Red', b: 'Yes' } });
  expect([answerLine(answered, false), answerLine(answered, true)]).toEqual(['Ada answered: Red; Yes', 'Answered: Red; Yes']);
});
