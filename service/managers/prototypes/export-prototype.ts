/*
 * Turns the page of a prototype into a zip in which each screen is an HTML file, with a shared
 * stylesheet and links between them. The parts are cut out of the page, a document is put together
 * around each screen, and all texts are tidied in a single call. The results are matched to the
 * screens by position and packed with the pictures.
 */
import { promisify } from 'node:util';
import { type AsyncZippable, zip } from 'fflate';
import { htmlEncode } from '#contract/markup.ts';
import { inTime } from '../../base/in-time.ts';
import { screensIn, withAttributes, withoutAttribute } from './markup.ts';
import { finishedPage } from './page.ts';
import { type Code, tidyCode } from './tidy-code.ts';
import { screenFile } from './write-prototype.ts';

/** A page for each screen, which needs nothing of ours: links lead from one to the other. `pictures` are files of the library. */
export async function exportPrototype(page: string, pictures: ReadonlyMap<string, Uint8Array>): Promise<Uint8Array> {
  const { screens, title, styles, body } = inTime(() => partsOf(page));
  const ids = new Set(screens.map(({ id }) => id));
  // The stylesheet has to come first and the screens after it in their order, because the tidied
  // texts are told apart by position below.
  const codes: Code[] = [{ parser: 'css', text: `${styles}\n[onclick] { cursor: pointer; }` }];
  for (const { title: name, html: screen } of screens) {
    const linked = inTime(() => {
      // `onclick` is made from `data-nav`, so it is written before that attribute is stripped.
      const leading = withAttributes(screen, ({ attribs }) =>
        ids.has(attribs['data-nav'] ?? '') ? `onclick="location.href = '${screenFile({ id: attribs['data-nav'] ?? '' })}'"` : '',
      );
      return ['data-screen', 'data-nav', 'data-qzid'].reduce(withoutAttribute, leading);
    });
    // The name of the screen is encoded here. The title was cut out of the markup as it stood, so
    // encoding it again would spoil its entities.
    const head = `<meta charset="utf-8"><meta name="viewport" content="width=device-width"><title>${htmlEncode(name)} – ${title}</title><link rel="stylesheet" href="styles.css">`;
    const whole = `<!doctype html><html lang="en"><head>${head}</head>${body}${await finishedPage(linked, (picture) => `pictures/${picture}`)}</body></html>`;
    codes.push({ parser: 'html', text: whole });
  }
  const [css = '', ...pages] = (await tidyCode(codes)).map((text) => new TextEncoder().encode(text));
  const files: AsyncZippable = { 'styles.css': css as Uint8Array };
  for (const [index, { id }] of screens.entries()) {
    const written = pages[index] as Uint8Array;
    // What leads to the first screen finds it under both names.
    if (index === 0) files['index.html'] = written;
    files[screenFile({ id })] = written;
  }
  // Pictures are packed already.
  for (const [name, picture] of pictures) files[`pictures/${name}`] = [picture, { level: 0 }];
  // `zip` of fflate reports through a callback; wrapped as a promise, a failure in packing rejects
  // the export.
  return promisify<AsyncZippable, Uint8Array>(zip)(files);
}

function partsOf(page: string) {
  const [, title = ''] = /<title>([^<]*)/i.exec(page) ?? [];
  const [, styles = ''] = /<style>([\s\S]*?)<\/style>/i.exec(page) ?? [];
  const [body = '<body>'] = /<body\b[^>]*>/i.exec(page) ?? [];
  return { screens: screensIn(page), title, styles, body };
}
