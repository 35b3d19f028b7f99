/*
 * Checks who may use AI, what the user is told otherwise, and how the length of prompts is
 * limited. Each test sets the global `qz_main` before it calls, since `requireAI` reads the
 * window's mode and its bridge anew each time; what the user hears is read from the calls of
 * `notice`.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { notice } from '../widgets/notice.ts';
import { AI_PROMPT_MAXLEN, applyAIPromptMaxLen, isPromptTooLong, requireAI } from './ai.ts';

// With `spy` the real module still runs and its calls are recorded.
vi.mock(import('../widgets/notice.ts'), { spy: true });

const notices = () => vi.mocked(notice).mock.calls.map(([text]) => text);

// The rows share one `headerToggleHandler`: without this, its call for the file without an agent
// would still count in the next row, which expects 0.
beforeEach(() => void vi.clearAllMocks());

const headerToggleHandler = vi.fn();
const bridge = (isConnected: boolean) => ({ isConnected: () => isConnected, headerToggleHandler });
/**
 * A window of the service passes while no lack of a model is known. In a local file the bridge
 * decides: without one there is only a notice, unconnected it also opens its panel.
 */
const windows = [
  { what: 'a project of the service', window: {}, allowed: true, says: [], opened: 0 },
  {
    what: 'a local file without a bridge',
    window: { FILEMODE: true },
    allowed: false,
    says: ['AI is not available for local files.'],
    opened: 0,
  },
  {
    what: 'a local file without an agent',
    window: { FILEMODE: true, editorController: { agentBridgeController: bridge(false) } },
    allowed: false,
    says: ['Connect your local agent to use AI on a local file.'],
    opened: 1,
  },
  {
    what: 'a local file with an agent',
    window: { FILEMODE: true, editorController: { agentBridgeController: bridge(true) } },
    allowed: true,
    says: [],
    opened: 0,
  },
];

for (const { what, window, allowed, says, opened } of windows) {
  test(`AI for ${what}: ${allowed}`, () => {
    globalThis.qz_main = window as unknown as QZ_Main;
    expect(requireAI()).toBe(allowed);
    expect(notices()).toEqual(says);
    expect(headerToggleHandler).toHaveBeenCalledTimes(opened);
  });
}

test('the user hears of a prompt that is too long, but not in a window that works unseen', () => {
  const longest = 'a'.repeat(AI_PROMPT_MAXLEN);
  globalThis.qz_main = { RENDER: true } as unknown as QZ_Main;
  expect([isPromptTooLong(`${longest}a`), notices()]).toEqual([true, []]);
  globalThis.qz_main = {} as QZ_Main;
  // Spaces at the ends do not count: 1002 characters are trimmed to 1000, which is just allowed.
  expect([isPromptTooLong(` ${longest} `), notices()]).toEqual([false, []]);
  expect([isPromptTooLong(`${longest}a`), notices()]).toEqual([true, ['Prompt cannot be more than 1000 characters.']]);
});

test('prompt fields are limited, also those that come later', () => {
  document.body.insertAdjacentHTML('beforeend', '<input id="qzAIToolImgPrompt"><div id="qzComponentQuickSettingsHolder"></div>');
  const lifetime = new AbortController();
  applyAIPromptMaxLen(lifetime.signal);
  const holder = document.getElementById('qzComponentQuickSettingsHolder') as HTMLElement;
  // These fields come after the call, so only the listener on the holder can limit them, once the
  // focus reaches them. The holder itself has to be there before the call.
  holder.innerHTML = '<textarea id="qzComponentAITextPrompt_1"></textarea><input id="other">';
  for (const field of holder.querySelectorAll<HTMLElement>('*')) field.focus();
  lifetime.abort();
  expect([...document.querySelectorAll('[maxlength="1000"]')].map(({ id }) => id)).toEqual([
    'qzAIToolImgPrompt',
    'qzComponentAITextPrompt_1',
  ]);
});
