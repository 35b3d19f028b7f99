/*
 * Turns the page of a prototype into a zip of plain HTML pages, a stylesheet and the pictures.
 * Title, styles and body tag are cut out of the page once, and the last two of these shape every
 * screen's new document or its shared stylesheet. Pages and styles are formatted with Prettier,
 * and the zip is built in memory in one go.
 */
import { zipSync } from 'fflate';
import { screensIn, withAttributes, withoutAttribute } from './markup.ts';
import { drawn } from './page.ts';
import { fileOf } from './write-prototype.ts';

/** A page for each screen, which needs nothing of ours: links lead from one to the other. `pictures` are files of the library. */
export async function exportCode(page: string, pictures: ReadonlyMap<string, Uint8Array>): Promise<Uint8Array> {
  // Loaded at the call, so that importing this module does not load Prettier too.
  const [{ format }, html, css] = await Promise.all([
    import('prettier/standalone'),
    import('prettier/plugins/html'),
    import('prettier/plugins/postcss'),
  ]);
  const tidy = (code: string, parser: 'html' | 'css') => format(code, { parser, plugins: [html, css], printWidth: 120 });
  const screens = screensIn(page);
  const [, title = ''] = /<title>([^<]*)/i.exec(page) ?? [];
  const [, styles = ''] = /<style>([\s\S]*?)<\/style>/i.exec(page) ?? [];
  const [body = '<body>'] = /<body\b[^>]*>/i.exec(page) ?? [];
  const ids = new Set(screens.map(({ id }) => id));
  const encode = (text: string) => new TextEncoder().encode(text);
  const files: Record<string, Uint8Array> = { 'styles.css': encode(await tidy(`${styles}\n[onclick] { cursor: pointer; }`, 'css')) };
  for (const [index, { id, title: name, html: screen }] of screens.entries()) {
    // Links are made from `data-nav`, so this has to happen before the next step strips it. A
    // target that is no screen of this page gets no link.
    const leading = withAttributes(screen, ({ attribs }) =>
      ids.has(attribs['data-nav'] ?? '') ? `onclick="location.href = '${fileOf({ id: attribs['data-nav'] ?? '' })}'"` : '',
    );
    const linked = ['data-screen', 'data-nav', 'data-qzid'].reduce(withoutAttribute, leading);
    const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${name} – ${title}</title><link rel="stylesheet" href="styles.css">`;
    // The path given here has to match the keys under which the pictures are added below.
    const whole = `<!doctype html><html lang="en"><head>${head}</head>${body}${await drawn(linked, (picture) => `pictures/${picture}`)}</body></html>`;
    files[index === 0 ? 'index.html' : fileOf({ id })] = encode(await tidy(whole, 'html'));
    // What leads to the first screen finds it under both names.
    if (index === 0) files[fileOf({ id })] = files['index.html'] as Uint8Array;
  }
  for (const [name, picture] of pictures) files[`pictures/${name}`] = picture;
  return zipSync(files);
}
