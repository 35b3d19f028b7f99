import { readFile, realpath } from 'node:fs/promises';
import { join, sep } from 'node:path';
import type { FastifyReply } from 'fastify';
import { fileTypeOf } from '#contract/file-type.ts';
import { powerupSandbox } from '#contract/powerups/host.ts';
import { isPathWithin } from '#contract/powerups/paths.ts';
import { powerupHostOf } from '../../base/embed-hosts.ts';
import { Refusal } from '../../Refusal.ts';
import type { Service } from '../../Service.ts';
import { hostScript } from './host-script.ts';
import { Powerups } from './Powerups.ts';
import { readShipped } from './shipped/index.ts';

/** The script by which a page reaches the editor. It lies beside each page. */
const scriptName = 'quazel.js';

/** A file of the power-up's folder, under the host of the installation only. */
export async function sendPowerupFile(service: Service, reply: FastifyReply, installationid: string, path: string): Promise<Buffer> {
  const powerup = service.use(Powerups).findInstallation(installationid);
  if (!powerup || reply.request.hostname !== powerupHostOf(installationid)) throw new Refusal('There is no such power-up.', 404);
  const name = path || 'index.html';
  const content = name === scriptName ? Buffer.from(hostScript) : await readPage(service, powerup.slug, name);
  if (!content) throw new Refusal('This power-up has no such file.', 404);
  reply.type(fileTypeOf(name)).headers({
    'Content-Security-Policy': `sandbox ${powerupSandbox}`,
    'Cache-Control': 'no-cache',
    'X-Content-Type-Options': 'nosniff',
  });
  return content;
}

/** What staff have put into the data folder comes before what the store brings along. */
async function readPage({ folder }: Service, slug: string, name: string): Promise<Buffer | undefined> {
  if (!isPathWithin(slug) || !isPathWithin(name)) return undefined;
  const root = await realpath(join(folder, 'powerups', slug)).catch(() => undefined);
  if (!root) return readShipped(slug, name);
  const file = await realpath(join(root, name)).catch(() => '');
  return file.startsWith(root + sep) ? readFile(file).catch(() => undefined) : undefined;
}
