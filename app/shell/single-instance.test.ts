import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { connect } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { claimProfile } from './single-instance.ts';

test('a start that is stopped while it hands its files over disturbs nobody', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-instance-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const receive = vi.fn(() => true);
  expect(await claimProfile(profile, { files: [] }, receive)).toBe(true);
  for (const text of ['', '{"files":["/pl']) {
    const stopped = connect(join(profile, 'instance'));
    stopped.resume().end(text);
    await once(stopped, 'close');
  }
  expect(receive).not.toHaveBeenCalled();
});
