import { type ChildProcess, fork } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { inject, onTestFinished } from 'vitest';
import { soon } from './patience.ts';

/** The program that brings the user's own agent to boards, at this port. It ends with the test. */
export async function startBridge(profile: string, port: number, settings: Record<string, string>) {
  const program: ChildProcess = fork(join(inject('build'), 'node', 'bridge.js'), {
    stdio: ['ignore', 'pipe', 'pipe', 'ipc'],
    env: { ...process.env, QZ_PROFILE: profile, QZ_BRIDGE_PORT: String(port), ...settings },
  });
  let output = '';
  for (const channel of [program.stdout, program.stderr]) channel?.on('data', (text) => (output += text));
  const end = async () => {
    if (program.exitCode !== null || program.signalCode !== null) return;
    program.kill();
    await once(program, 'exit');
  };
  onTestFinished(end);
  const codes = () => Array.from(output.matchAll(/Pairing code: (\d+)/g), ([, code = '']) => code);
  await soon(() => codes()[0] ?? Promise.reject(new Error(`The bridge says: ${output}`)));
  return {
    end,
    /** The newest one. */
    get code() {
      return codes().at(-1) ?? '';
    },
    get output() {
      return output;
    },
  };
}
