/*
 * The development program runs on a temporary copy of the sources, which the test edits like a
 * developer while the application is running. First a sentence of the editor is changed and must
 * show in the open window. Then a refusal message of the service is changed several times, broken
 * and mended, and asking for a refused rename tells which version is answering.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readdirSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import type { QZ_ProjectManager } from '#contract/managers/QZ_ProjectManager.ts';
import { openProject } from './harness/open-project.ts';
import { startApplication } from './harness/start-application.ts';

/** A checkout whose sources a test may change. It has the packages and the build of ours. */
function copySources() {
  const [root, folder] = [join(import.meta.dirname, '..'), mkdtempSync(join(tmpdir(), 'quazel-sources-'))];
  onTestFinished(() => rmSync(folder, { recursive: true }));
  const linked = ['node_modules', 'out'];
  const copied = readdirSync(root).filter((name) => !name.startsWith('.') && !linked.includes(name));
  // The build is known by the times of the sources.
  execFileSync('cp', ['-a', ...copied.map((name) => join(root, name)), folder]);
  // Packages and build are linked, not copied. Removing the folder afterwards deletes the links
  // and leaves their targets alone.
  for (const name of linked) symlinkSync(join(root, name), join(folder, name));
  const change = (file: string, from: string | RegExp, to: string) => {
    const path = join(folder, file);
    // A string or a pattern without the g flag replaces only the first match. When nothing
    // matches, the file is written back with the same text.
    writeFileSync(path, readFileSync(path, 'utf8').replace(from, to));
  };
  return { folder, change };
}

test('what a developer saves shows in the open window, and the service goes on after quick changes and after a mistake', async () => {
  const { folder, change } = copySources();
  const app = await startApplication({ program: join(folder, 'scripts/dev.mjs') });
  const { editor, user, project } = await openProject(app);
  await editor.evaluate(() => qz_main.editorController?.openNavBarContent('qzNavLayersBtn'));
  change('pages/internal/editor/features/layers/LayersController.ts', 'No layers yet', 'Nothing lies here');
  await editor.getByText('Nothing lies here').waitFor();

  const projects = (await app.service()).manager<QZ_ProjectManager>('QZ_ProjectManager', user);
  // An empty title is refused, and the message of that refusal is the answer. While the service
  // restarts the message may be another one, so the callers poll.
  const refusal = () => projects.rename(user, '', { id: project.id, title: '' }).catch(({ message }) => message);
  // The lookbehind matches just the words between the quotes, whatever they are at the time. So
  // the same pattern works for one change after another.
  const [titles, sentence] = ['service/store/titles.ts', /(?<=!trimmed\) throw new Refusal\(')[^']*/];
  for (const words of ['First', 'Second', 'Third']) {
    change(titles, sentence, words);
    // The next change comes after half a second, whether or not the service has taken up the last
    // one.
    await new Promise((resolve) => setTimeout(resolve, 500));
  }
  await expect.poll(refusal).toBe('Third');
  // Without the m flag the pattern matches the end of the file, so the throw is appended there and
  // runs when the module loads.
  change(titles, /$/, "throw new Error('A mistake');");
  await expect.poll(() => app.output).toContain('The service cannot start. A mistake');
  change(titles, "throw new Error('A mistake');", '');
  change(titles, sentence, 'Mended');
  await expect.poll(refusal).toBe('Mended');
});
