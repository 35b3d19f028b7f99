import { once } from 'node:events';
import { Worker } from 'node:worker_threads';
import { packageFile } from '../../base/packages.ts';
import { Refusal } from '../../Refusal.ts';

export interface Code {
  readonly parser: 'html' | 'css';
  readonly text: string;
}

/** In milliseconds. */
const patience = 60_000;

const program = `
  const { parentPort, workerData: { packages, codes } } = require('node:worker_threads');
  const [{ format }, ...plugins] = packages.map((file) => require(file));
  const tidy = ({ parser, text }) => format(text, { parser, plugins, printWidth: 120 }).catch(() => text);
  Promise.all(codes.map(tidy)).then((texts) => parentPort.postMessage(texts));`;

/** Lays code out as people write it; what cannot be read stays as it is. That takes seconds, so it happens beside the service. */
export async function tidyCode(codes: readonly Code[]): Promise<string[]> {
  const packages = ['prettier/standalone', 'prettier/plugins/html', 'prettier/plugins/postcss'].map(packageFile);
  const worker = new Worker(program, { eval: true, workerData: { packages, codes }, resourceLimits: { maxOldGenerationSizeMb: 1024 } });
  try {
    const [texts] = await once(worker, 'message', { signal: AbortSignal.timeout(patience) });
    return texts;
  } catch {
    throw new Refusal('This prototype is too large to be written out as code.');
  } finally {
    await worker.terminate();
  }
}
