import { homedir } from 'node:os';
import { resolve } from 'node:path';
import { initialSharedValues } from '#contract/main/shared-values.ts';
import { usualProfile } from '#contract/usual-profile.ts';
import { Bridge } from './Bridge.ts';

const { QZ_BRIDGE_PORT, QZ_BRIDGE_AGENT: command, QZ_BRIDGE_CODE, QZ_PROFILE, INIT_CWD } = process.env;
const port = Number(QZ_BRIDGE_PORT || initialSharedValues.bridgePort);
const profile = resolve(QZ_PROFILE || usualProfile(process.platform, process.env, homedir()));
/** npm runs a script in the folder of its package, and says where the user has called it. */
const coding = QZ_BRIDGE_CODE ? { command: QZ_BRIDGE_CODE, folder: INIT_CWD || process.cwd() } : undefined;

async function listen(): Promise<void> {
  const bridge = new Bridge({ profile, command, coding, tell: (sentence) => console.log(sentence) });
  await bridge.listen(port);
  const end = () => bridge.close().then(() => process.exit());
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.once(signal, end);
}

// What fails while nobody waits for it, as a word to an agent that has just ended, does not end the work on all boards.
process.on('unhandledRejection', (error) => console.error(error));

try {
  // The service has an agent work in the cloud.
  if (process.argv.includes('--served')) (await import('./code/serve.ts')).serve(QZ_BRIDGE_CODE ?? '');
  else await listen();
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(code === 'EADDRINUSE' ? `Another program uses port ${port}. QZ_BRIDGE_PORT names another one.` : message);
  process.exitCode = 1;
}
