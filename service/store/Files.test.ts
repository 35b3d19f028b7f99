import { existsSync, mkdirSync, readdirSync, renameSync } from 'node:fs';
import { writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { text } from 'node:stream/consumers';
import { expect, onTestFinished, test, vi } from 'vitest';
import { startTestService } from '../startTestService.ts';

async function start() {
  const service = await startTestService();
  onTestFinished(service.close);
  const { files, database } = service.inside;
  const read = async (path: string) => {
    const file = files.find(path);
    return file && text(file.read());
  };
  const contents = () => readdirSync(join(files.folder, 'contents'));
  return { files, database, read, contents };
}

test('a copy has what the original had, whatever becomes of that', async () => {
  const { files, read, contents } = await start();
  await files.save('projects/one/images/cat', 'text/plain', Buffer.from('a cat'));
  files.copyFolder('projects/one', 'projects/two');
  await files.save('projects/one/images/cat', 'text/plain', Buffer.from('another cat'));
  files.moveFolder('projects/two', 'others/two');
  expect([await read('projects/one/images/cat'), await read('others/two/images/cat')]).toEqual(['another cat', 'a cat']);
  files.deleteFolder('projects/one');
  await vi.waitFor(() => expect(contents()).toHaveLength(1), 30_000);
  expect(await read('others/two/images/cat')).toBe('a cat');
  files.delete('others/two/images/cat');
  await vi.waitFor(() => expect(contents()).toEqual([]), 30_000);
});

test('a transaction that fails loses no file, and leaves none', async () => {
  const { files, database, read, contents } = await start();
  await files.save('projects/one/images/cat', 'text/plain', Buffer.from('a cat'));
  const dog = files.incoming();
  await writeFile(dog, 'a dog');
  const failing = () =>
    database.transaction(() => {
      files.moveFolder('projects/one', 'projects/two');
      files.deleteFolder('projects/two');
      files.keep('projects/three/dog', { location: dog, type: 'text/plain', size: 1 });
      throw new Error('no');
    });
  expect(failing).toThrow('no');
  await new Promise((resolve) => setImmediate(resolve));
  expect(await read('projects/one/images/cat')).toBe('a cat');
  expect(contents()).toHaveLength(1);
});

test('files that lay under their path are still found, and removed', async () => {
  const { files, database, read } = await start();
  await files.save('projects/one/cat', 'text/plain', Buffer.from('a cat'));
  const { content } = database.get<{ content: string }>('SELECT content FROM files') ?? { content: '' };
  mkdirSync(join(files.folder, 'projects/one'), { recursive: true });
  renameSync(join(files.folder, content), join(files.folder, 'projects/one/cat'));
  database.run('UPDATE files SET content = path');
  expect(await read('projects/one/cat')).toBe('a cat');
  files.delete('projects/one/cat');
  await vi.waitFor(() => expect(existsSync(join(files.folder, 'projects/one/cat'))).toBe(false), 30_000);
});
