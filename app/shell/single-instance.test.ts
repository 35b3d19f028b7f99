/*
 * Runs `claimProfile` against real sockets, each test in a temporary profile of its own that is
 * removed afterwards. Further starts are played within the same process: by a bare connection, by
 * a second claim, or by a server that stands in for another run. What counts is who gets the
 * place, and whether `receive` hears of a launch.
 */
import { once } from 'node:events';
import { mkdtemp, readdir, rename, rm, symlink } from 'node:fs/promises';
import { connect, createServer } from 'node:net';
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
    // The listening side keeps its half open after the other has ended, so this event comes only
    // because it destroys a connection whose text is incomplete.
    await once(stopped, 'close');
  }
  expect(receive).not.toHaveBeenCalled();
});

test('a start after a crash takes the place, and leaves nothing of the former one behind', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-instance-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  const crashed = createServer();
  await once(crashed.listen(join(profile, 'socket')), 'listening');
  // Under another name it outlives its server.
  await rename(join(profile, 'socket'), join(profile, 'crashed'));
  await symlink('crashed', join(profile, 'instance'));
  crashed.close();
  const receive = vi.fn(() => true);
  expect(await claimProfile(profile, { files: [] }, receive)).toBe(true);
  // The link was moved away, asked once more, and removed together with the socket it led to. What
  // remains is the new link and the socket of the new owner.
  expect(await readdir(profile)).toEqual(['instance', expect.stringMatching(/^instance-/)]);
  expect(await claimProfile(profile, { files: ['/plan.wire'] }, () => true)).toBe(false);
  expect(receive).toHaveBeenCalledWith({ files: ['/plan.wire'] });
});

test('an earlier version that still runs takes the files over', async () => {
  const profile = await mkdtemp(join(tmpdir(), 'quazel-instance-'));
  onTestFinished(() => rm(profile, { recursive: true }));
  // The earlier version answers only when the other side has ended.
  const earlier = createServer({ allowHalfOpen: true }, (socket) => socket.resume().on('end', () => socket.end('taken')));
  // Here `instance` is the socket itself and no link. The name is taken all the same, so the claim
  // has to ask whoever listens there.
  await once(earlier.listen(join(profile, 'instance')), 'listening');
  onTestFinished(() => void earlier.close());
  expect(await claimProfile(profile, { files: ['/plan.wire'] }, () => true)).toBe(false);
});
