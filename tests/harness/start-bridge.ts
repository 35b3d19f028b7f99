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
  let taken = 0;
  const codes = () => Array.from(output.matchAll(/Pairing code: (\d+)/g), ([, code = '']) => code);
  await soon(() => codes()[0] ?? Promise.reject(new Error(`The bridge says: ${output}`)));
  return {
    end,
    /** One that no board has used yet. The bridge may have told a board that it waits for one before this is read here. */
    async nextCode(): Promise<string> {
      const code = await soon(() => codes()[taken] ?? Promise.reject(new Error(`The bridge says: ${output}`)));
      taken++;
      return code;
    },
    get output() {
      return output;
    },
  };
}
