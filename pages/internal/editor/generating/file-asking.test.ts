/*
 * Checks that a request for a picture is rejected with the hint at a cloud project while the
 * global reports file mode.
 */
import { expect, test, vi } from 'vitest';
import { FileAsking } from './FileAsking.ts';

test('what the agent of a local file leaves to the service says that it needs a project', async () => {
  vi.stubGlobal('qz_main', { FILEMODE: true });
  const asking = new FileAsking({} as never);
  await expect(asking.askAI('aitool', { aitype: 'genimage', data: { prompt: 'A bee' } }, 'key')).rejects.toThrow(
    'This needs a cloud project.',
  );
});
