import { readdirSync, readFileSync } from 'node:fs';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { connectTestClient } from './connectTestClient.ts';
import { startService } from './server.ts';

/** For tests: a service of its own with an empty data folder, and the managers as a page sees them. */
export async function startTestService() {
  const data = await mkdtemp(join(tmpdir(), 'quazel-service-'));
  const report = (sentence: string) => sentence.startsWith('Mail') || console.error(sentence);
  const { url, service, close } = await startService({ data, port: 0, report });
  return {
    ...connectTestClient(url),
    url,
    data,
    /** For what no call can do or show. */
    inside: service,
    /** The text of the newest mail in the outbox. */
    lastMail(): string {
      const outbox = join(data, 'outbox');
      return readFileSync(join(outbox, readdirSync(outbox).sort().at(-1) ?? ''), 'utf8');
    },
    async close() {
      await close();
      await rm(data, { recursive: true });
    },
  };
}
