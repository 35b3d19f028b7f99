import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { initialSharedValues } from '../contract/main/shared-values.ts';
import { Bridge } from './Bridge.ts';

const { QZ_BRIDGE_PORT, QZ_BRIDGE_AGENT: command, QZ_PROFILE } = process.env;
const port = Number(QZ_BRIDGE_PORT || initialSharedValues.bridgePort);
const profile = resolve(QZ_PROFILE || join(homedir(), '.local', 'share', 'quazel'));

try {
  const bridge = new Bridge({ profile, command, tell: (sentence) => console.log(sentence) });
  await bridge.listen(port);
  const end = () => bridge.close().then(() => process.exit());
  for (const signal of ['SIGTERM', 'SIGINT', 'SIGHUP'] as const) process.once(signal, end);
} catch (error) {
  const { code, message } = error as NodeJS.ErrnoException;
  console.error(code === 'EADDRINUSE' ? `Another program uses port ${port}. QZ_BRIDGE_PORT names another one.` : message);
  process.exitCode = 1;
}
