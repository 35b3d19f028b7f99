/*
 * Guards two promises about reading what others wrote. The first test searches the sources of the
 * service for imports, so that the readers are reached through one module only. The second gives
 * costly inputs to the readers by name and measures the processor time of each, where a result and
 * the one known refusal both count as success.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { gzipSync } from 'node:zlib';
import { expect, test } from 'vitest';
import { type Reader, readingHere } from '../base/Beside.ts';

const service = join(import.meta.dirname, '..');

test('what others wrote is read beside the thread that answers everybody, and nowhere else', () => {
  const files = readdirSync(service, { recursive: true, encoding: 'utf8' }).filter((file) => /(?<!\.test)\.ts$/.test(file));
  // Finds static imports, also those over several lines, and dynamic ones; a statement that starts
  // with "import type" is left out, since it loads nothing at run time. Only one of the two groups
  // matches at a time, so joining them gives the module's name.
  const importersOf = (module: RegExp) =>
    files.filter((file) =>
      Array.from(readFileSync(join(service, file), 'utf8').matchAll(/^import (?!type ).*?'([^']+)';$|import\('([^']+)'\)/gms), (found) =>
        found.slice(1).join(''),
      ).some((name) => module.test(name)),
    );
  expect(importersOf(/\/fetched-text\.ts$/).filter((file) => !file.startsWith('reading/'))).toEqual([]);
  expect(importersOf(/\/reading\//)).toEqual(['calculations.ts']);
  // What draws our own pictures. Those of others are read by `base/sharp.ts`.
  expect(importersOf(/^sharp$/).toSorted()).toEqual(['managers/artwork/index.ts', 'managers/covers/index.ts']);
});

const page = (text: string, type = 'text/html') => ({ url: 'https://site.example/', type, body: Buffer.from(text) });
const blanks = ' '.repeat(200_000);
/**
 * No p stands before the b elements, so the rule can never match. A matcher that tried each way to
 * pick three of the 600 would go through about 36 million.
 */
const siblings = `<style>p ~ b ~ b ~ b ~ i { color: red }</style>${'<b></b>'.repeat(600)}<u></u><i></i>`;

/**
 * Ties each input to the first parameter of the calculation it names, so a wrong pair fails to
 * compile.
 */
type Given<Name extends Parameters<Reader['run']>[0]> = Parameters<typeof import('../calculations.ts')[Name]>[0];
const hostile = <Name extends Parameters<Reader['run']>[0]>(what: string, name: Name, given: Given<Name>) => [what, name, given] as const;

test.each([
  hostile('a style sheet of unfinished addresses', 'readSheet', page(`url(${blanks}`.repeat(5))),
  hostile('a page with such a style', 'readPage', page(`<p style="background: url(${blanks}x">Tea</p>`)),
  hostile('a page of unfinished tags', 'wordsOf', `${'<a '.repeat(100_000)}${'\n '.repeat(100_000)}`),
  hostile('a letter of empty lines', 'readLetter', { at: 0, source: Buffer.from(`Content-Type: text/html\n\n${'\n'.repeat(100_000)}x`) }),
  hostile('a robots.txt of empty lines', 'mapsNamedIn', page(`${'\n'.repeat(500_000)}x`)),
  hostile('a packed site map that grows a thousandfold', 'readSiteMap', {
    ...page(''),
    body: gzipSync(`<urlset>${'<a/>'.repeat(10_000_000)}`),
  }),
  hostile('a drawing with blanks before an address', 'cleanSvg', `<svg><path style="fill: url(${blanks}#a)"/></svg>`),
  hostile('a page whose fonts are sizes', 'stylesOfPage', `<p style="font: ${'1'.repeat(100_000)}">Tea</p>`),
  hostile('a page whose colours are blanks', 'stylesOfPage', `<p style="color: rgb(${blanks}1)">Tea</p>`),
  hostile('a page whose title is blanks', 'brandOfPage', { html: siblings.slice(0, 0), title: blanks, url: 'https://site.example/' }),
  hostile('selectors that look through all siblings for each', 'stylesOfPage', siblings),
])('%s is read or given up in time', async (_what, name, given) => {
  // Not by the clock: other programs may be at work.
  const start = process.cpuUsage();
  // Any other error fails the test, because its message does not equal this one.
  await readingHere.run(name, given as never).catch((error: Error) => expect(error.message).toBe('This text is too tangled to be read.'));
  expect(process.cpuUsage(start).user / 1000).toBeLessThan(15_000);
});
