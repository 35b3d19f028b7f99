/*
 * Builds a large project in a temporary directory for the benchmarks of opening and saving, and
 * offers a promise-based way to run command line tools. Callers may put their own files into the
 * returned place, because tearDown removes all of it.
 */
import { execFile } from 'node:child_process';
import { randomBytes } from 'node:crypto';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { ProjectFolder } from '#app/files/ProjectFolder.ts';
import { amount } from '../benchmark.ts';

/** Runs one of the system's tools. */
export const run = promisify(execFile);

/** A project of 200 pages and 300 pictures, together 100 MB. */
export async function createLargeProject(): Promise<{ place: string; project: ProjectFolder; tearDown: () => Promise<void> }> {
  const place = await mkdtemp(join(tmpdir(), 'quazel-bench-'));
  const project = await ProjectFolder.create(place);
  await project.create('plan', '<project></project>');
  for (let page = 0; page < amount(200, 5); page++) await project.write(`pages/${page}.xml`, pageXml());
  // Random bytes hardly shrink when packed, as with pictures that are already compressed. They
  // make up 90 MB of the whole, 300 times 300,000 bytes.
  for (let picture = 0; picture < amount(300, 5); picture++) await project.write(`images/${picture}`, randomBytes(300_000));
  return { place, project, tearDown: () => rm(place, { recursive: true }) };
}

/**
 * About 50 KB of repetitive markup with changing numbers, which does compress well.
 */
function pageXml(): string {
  const number = () => Math.floor(Math.random() * 1000);
  const component = () =>
    `<component type="QZ_Rectangle2" cid="${number()}${number()}"><property name="ex" type="int">${number()}</property><property name="ey" type="int">${number()}</property></component>`;
  return `<component type="Page"><children>${Array.from({ length: 350 }, component).join('')}</children></component>`;
}
