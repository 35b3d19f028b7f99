import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { userEvent } from 'vitest/browser';
import { keptHere, letGo } from '../kept/drawer.ts';
import { keysWaitFor } from './keys.ts';
import { inNextFrame } from './next-frame.ts';

const heard: string[] = [];

beforeEach(() => {
  heard.length = 0;
  document.body.innerHTML = '<button id="opener">Open</button><div id="place"></div>';
});

/** What a click opens is drawn with the next frame, and that does not come while the machine is busy. */
function openWith(content: string): HTMLButtonElement {
  const opener = document.querySelector('#opener') as HTMLButtonElement;
  opener.addEventListener('keydown', ({ key }) => heard.push(key));
  opener.addEventListener('click', () => {
    inNextFrame(() => {
      const place = document.querySelector('#place') as HTMLElement;
      place.innerHTML = content;
      queueMicrotask(() => place.querySelector<HTMLElement>('input, button')?.focus());
    });
  });
  opener.focus();
  return opener;
}

/** Holds back the frames until the keys have been pressed. */
async function withoutFrames(keys: string): Promise<void> {
  const { requestAnimationFrame: request } = window;
  const held: FrameRequestCallback[] = [];
  window.requestAnimationFrame = (callback) => held.push(callback);
  document.querySelector<HTMLElement>('#opener')?.click();
  await userEvent.keyboard(keys);
  window.requestAnimationFrame = request;
  for (const callback of held) callback(0);
}

test('the first letter after a click goes into the field that the click opens', async () => {
  openWith('<input>');
  await withoutFrames('Hello');
  expect([document.querySelector('input')?.value, heard]).toEqual(['Hello', []]);
});

test('Enter presses the button that a click brings, and its menu hears the arrows', async () => {
  openWith('<button id="next">Next</button>');
  const place = document.querySelector('#place') as HTMLElement;
  place.addEventListener('click', () => heard.push('pressed'));
  place.addEventListener('keydown', ({ key }) => heard.push(key));
  await withoutFrames('{ArrowDown}{Enter}');
  expect(heard).toEqual(['ArrowDown', 'Enter', 'pressed']);
});

let load: (isThere: boolean) => void;
let commands: string[];

/** A page that takes letters for commands, with a button for something whose code has to load. */
function openPage(): void {
  // On a busy machine the keys alone take longer than somebody would wait for code.
  const begin = setTimeout;
  const timers = vi.spyOn(window, 'setTimeout');
  timers.mockImplementation(((work: () => void, time = 0) => (time < 3000 ? begin(work, time) : 0)) as never);
  onTestFinished(() => timers.mockRestore());
  commands = [];
  document.body.innerHTML = '<main><button>Open</button></main>';
  const page = document.querySelector('main') as HTMLElement;
  page.addEventListener('keydown', ({ key }) => key.length === 1 && commands.push(key));
  page.querySelector('button')?.addEventListener('click', async () => {
    const code = new Promise<boolean>((resolve) => {
      load = resolve;
    });
    if (!(await keysWaitFor(code))) return;
    inNextFrame(() => {
      document.body.insertAdjacentHTML('beforeend', '<input>');
      queueMicrotask(() => document.querySelector('input')?.focus());
    });
  });
}

test('what is typed while something loads for the first time goes into it, from the first letter on', async () => {
  openPage();
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('My {Shift>}P{/Shift}lann{Backspace}');
  expect(document.querySelector('input')).toBeNull();
  load(true);
  await expect.poll(() => document.querySelector('input')?.value).toBe('My Plan');
  await userEvent.keyboard(' B');
  expect([document.querySelector('input')?.value, commands]).toEqual(['My Plan B', []]);
});

test('what is typed right after the field has opened comes behind what has waited for it', async () => {
  openPage();
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('Ha');
  document.body.insertAdjacentHTML('beforeend', '<input>');
  document.querySelector('input')?.focus();
  await userEvent.keyboard('lf');
  expect([document.querySelector('input')?.value, commands]).toEqual(['Half', []]);
  load(false);
});

test('a field that is there before all has loaded gets at once what has waited', async () => {
  openPage();
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('Ada');
  document.body.insertAdjacentHTML('beforeend', '<input>');
  document.querySelector('input')?.focus();
  await expect.poll(() => document.querySelector('input')?.value).toBe('Ada');
  load(false);
});

test('a field that is clicked while something else loads gets none of what was typed for that: it is kept', async () => {
  openPage();
  document.body.insertAdjacentHTML('beforeend', '<textarea></textarea>');
  const other = document.querySelector('textarea') as HTMLTextAreaElement;
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('For the name');
  await userEvent.click(other);
  await userEvent.keyboard('mine');
  await expect.poll(async () => (await keptHere()).map(({ words }) => words)).toEqual(['For the name']);
  expect([other.value, commands]).toEqual(['mine', []]);
  load(false);
  for (const { id } of await keptHere()) await letGo(id);
});

test('a command waits among the letters for what is being opened, and does there what it does in a field', async () => {
  openPage();
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('Draft{Control>}a{/Control}Plan');
  load(true);
  await expect.poll(() => document.querySelector('input')?.value).toBe('Plan');
  expect(commands).toEqual([]);
});

test('where nothing opens, the keys come to the page, in their order', async () => {
  openPage();
  await userEvent.click(document.querySelector('main > button') as Element);
  await userEvent.keyboard('rc');
  load(false);
  await expect.poll(() => commands).toEqual(['r', 'c']);
});

test('what is typed for something that cannot be loaded is no command: it is kept, with the rest of it', async () => {
  document.body.innerHTML = '<main><button>Open</button></main>';
  const heard = vi.fn();
  addEventListener('keydown', heard);
  onTestFinished(() => removeEventListener('keydown', heard));
  let fail = () => {};
  const loading = new Promise((_resolve, reject) => {
    fail = () => reject(new Error('There is no such file'));
  });
  document.querySelector('button')?.addEventListener('click', () => void keysWaitFor(loading).catch(() => {}));
  await userEvent.click(document.querySelector('button') as Element);
  await userEvent.keyboard('Half a s');
  fail();
  await expect.poll(async () => (await keptHere()).map(({ words }) => words)).toEqual(['Half a s']);
  await userEvent.keyboard('entence');
  expect(heard).not.toHaveBeenCalled();
  await expect.poll(async () => (await keptHere()).map(({ words }) => words).sort()).toEqual(['Half a s', 'entence']);
  for (const { id } of await keptHere()) await letGo(id);
});

test('where a key that has waited opens something itself, the rest waits for that', async () => {
  openPage();
  const button = document.querySelector('main > button') as HTMLButtonElement;
  await userEvent.click(button);
  const loadFirst = load;
  const openSecond = ({ key }: KeyboardEvent) => key === 'n' && button.click();
  addEventListener('keydown', openSecond);
  onTestFinished(() => removeEventListener('keydown', openSecond));
  await userEvent.keyboard('nAda');
  loadFirst(false);
  await expect.poll(() => load).not.toBe(loadFirst);
  load(true);
  await expect.poll(() => document.querySelector('input')?.value).toBe('Ada');
  expect(commands).toEqual(['n']);
});

test('code that nobody has asked for holds no keys back', async () => {
  openPage();
  const loading = new Promise<void>(() => {});
  expect(keysWaitFor(loading)).toBe(loading);
  document.querySelector<HTMLElement>('main > button')?.focus();
  await userEvent.keyboard('r');
  expect(commands).toEqual(['r']);
});

test('the page hears keys after something was removed that took the focus as it went', async () => {
  document.body.innerHTML = '<main><button>Before</button><input></main>';
  const [before, field] = [document.querySelector('button'), document.querySelector('input')];
  field?.addEventListener('blur', () => before?.focus());
  field?.focus();
  document.querySelector('main')?.remove();
  const hear = ({ key }: KeyboardEvent) => heard.push(key);
  window.addEventListener('keydown', hear);
  await userEvent.keyboard('ab');
  window.removeEventListener('keydown', hear);
  expect(heard).toEqual(['a', 'b']);
});
