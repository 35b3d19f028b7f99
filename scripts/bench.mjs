/*
 * Runs the benchmarks named on the command line, or all of bench/ without names, and tells by the
 * exit code whether measureAll succeeded. Names are checked before the set-up, so a mistyped one
 * ends the run early.
 */
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { setUp } from './setup.mjs';

const folder = join(import.meta.dirname, '..', 'bench');
const wanted = process.argv.slice(2);
/**
 * Cuts at the first dot, so "lists.bench.ts" is asked for as "lists".
 */
const nameOf = (/** @type {string} */ file) => file.split('.')[0] ?? '';
const all = readdirSync(folder).filter((file) => file.endsWith('.ts') && file !== 'benchmark.ts');
const unknown = wanted.find((name) => !all.some((file) => nameOf(file) === name));

if (unknown) {
  console.error(`There is no benchmark "${unknown}" in bench/.`);
  process.exit(1);
}
process.env.QZ_BUILD = await setUp();
// Loaded late: it needs the packages that the set-up installs.
const { measureAll } = await import('./measure.mjs');
const chosen = all.filter((file) => !wanted.length || wanted.includes(nameOf(file))).map((file) => join(folder, file));
process.exit((await measureAll(chosen)) ? 0 : 1);
