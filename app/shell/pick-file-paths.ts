import type { OpenDialog } from '#contract/main/dialogs.ts';
import type { AppWindow } from './app-window.ts';

/** The browser's own open dialog over a window. Only the browser knows the real path of a file that was chosen in a page. */
export async function pickFilePaths(window: AppWindow, { filters = [], multiple = false }: OpenDialog): Promise<string[]> {
  const accept = filters.flatMap(({ extensions }) => extensions.map((extension) => `.${extension}`)).join();
  const expression = `(${openPicker})(${JSON.stringify({ accept, multiple })})`;
  // In a world of its own the page cannot put other files in the place of the chosen ones.
  const { executionContextId: contextId } = await window.session.send('Page.createIsolatedWorld', { frameId: window.id });
  const { result } = await window.session.send('Runtime.evaluate', { expression, contextId, awaitPromise: true, userGesture: true });
  const { result: files } = await window.session.send('Runtime.getProperties', { objectId: result.objectId, ownProperties: true });
  const paths: string[] = [];
  for (const { value } of files) {
    if (value?.className !== 'File') continue;
    const { path } = await window.session.send('DOM.getFileInfo', { objectId: value.objectId });
    paths.push(path);
  }
  await window.session.send('Runtime.releaseObject', { objectId: result.objectId });
  return paths;
}

/** Runs in the page. */
const openPicker = `({ accept, multiple }) => new Promise((resolve) => {
  const input = Object.assign(document.createElement('input'), { type: 'file', accept, multiple });
  input.addEventListener('change', () => resolve([...input.files]));
  input.addEventListener('cancel', () => resolve([]));
  input.click();
})`;
