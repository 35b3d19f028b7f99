import { Script } from 'node:vm';
import { libraryHosts, threeFiles } from './page.ts';

const scripts = /<script\b([^>]*)>([\s\S]*?)<\/script>/gi;
const besides = /<(?:script\b[^>]*\bsrc|link\b(?=[^>]*\bstylesheet\b)[^>]*\bhref)\s*=\s*["']?([^"'\s>]+)/gi;

/** Why a page could not run, exactly enough to mend it; empty for one that can start. Nothing of it is run here. */
export function faultIn(page: string): string {
  const missing = [...page.matchAll(besides)].find(
    ([, address = '']) => !isOutside(address) && !threeFiles.includes(address.replace('./', '')),
  );
  if (missing) return `index.html needs "${missing[1]}", which is not stored: write it into the page`;
  const unreachable = [...page.matchAll(scripts)]
    .map(([, given = '']) => sourceOf(given))
    .find((address) => isOutside(address) && !isLibrary(address));
  if (unreachable) return `index.html needs "${unreachable}", which no application can reach: write it into the page`;
  for (const { 1: attributes = '', 2: code = '', index, 0: whole } of page.matchAll(scripts)) {
    const [, type = ''] = /\btype\s*=\s*["']?([^"'\s>]*)/i.exec(attributes) ?? [];
    if (!/^(?:module|(?:text|application)\/javascript)?$/i.test(type)) continue;
    const lineOffset = page.slice(0, index + whole.indexOf('>')).split('\n').length - 1;
    try {
      new Script(/^module$/i.test(type) ? asFunction(code) : code, { filename: 'index.html', lineOffset });
    } catch (error) {
      const { message, stack = '' } = error as Error;
      const [, line = '?'] = /^index\.html:(\d+)/.exec(stack) ?? [];
      return `a script has an error in line ${line} of index.html: ${message}`;
    }
  }
  return '';
}

const isOutside = (address: string) => /^(?:[a-z]+:|\/\/)/i.test(address);

const isLibrary = (address: string) =>
  /^(?:data|blob):/i.test(address) || libraryHosts.some((host) => address.replace(/^\/\//, 'https://').startsWith(`${host}/`));

const sourceOf = (attributes: string) => /\bsrc\s*=\s*["']?([^"'\s>]+)/i.exec(attributes)?.[1] ?? '';

/** What the code of a module may say besides is written so that a function may say it, too. Lines stay where they are. */
function asFunction(code: string): string {
  const imports = /^[ \t]*import\b(?!\s*[(.])[^;'"]*(['"])[^'"\n]*\1[^\n;]*;?/gm;
  const plain = code.replace(imports, (found) => found.replace(/[^\n]/g, ' ')).replaceAll('import.meta', 'importMeta');
  return `(async () => {'use strict';${plain.replaceAll(/^([ \t]*)export\s+(?=(?:const|let|class|function|async)\b)/gm, '$1')}\n})`;
}
