import './pdf.css';
import { problemText } from '#common/problems.ts';
import { isInApplication, shell } from '#common/shell.ts';
import { display_ActionIndicator } from '#common/utils/notices.ts';
import { sanitise } from '#common/utils/sanitise.ts';
import { alert } from '#common/widgets/questions.ts';

/** The margins of an A4 page, in inches. */
const margin = 56 / 72;
const pageHeight = ((841.89 - 112) / 72) * 96;

const wrongName = 'Type PDF name with .pdf extension. \n\nExample:  somename.pdf ';

/** Asks for a file and prints a text into it. A browser prints it itself, and offers a PDF file there. */
export async function exportPDF(markup: string, defaultPath: string, hasPicturesInLines = false): Promise<void> {
  const path = isInApplication ? await askPath(defaultPath) : undefined;
  if (isInApplication && !path) return;
  display_ActionIndicator('Exporting PDF...');
  try {
    const file = await printPDF(markup, hasPicturesInLines);
    if (!file || !path) return;
    await shell.saveExport(path, file);
    display_ActionIndicator('PDF exported');
  } catch (error) {
    console.error('[pdf]', error);
    await alert('Unable to create the PDF file');
  }
}

/** Prints a text on A4 pages; answers nothing in a browser, which prints it itself. */
export async function printPDF(markup: string, hasPicturesInLines = false): Promise<Uint8Array<ArrayBuffer> | undefined> {
  const sheet = await layOut(markup, hasPicturesInLines);
  try {
    const title = firstWordsIn(sheet) ?? document.title;
    if (isInApplication) {
      const margins = { marginTop: margin, marginRight: margin, marginBottom: margin, marginLeft: margin };
      return await titled(title, () => shell.printToPdf({ ...margins, paperWidth: 595.28 / 72, paperHeight: 841.89 / 72 }));
    }
    await titled(title, async () => print());
    return undefined;
  } finally {
    sheet.remove();
  }
}

/** A text has no other title than what it begins with. */
const firstWordsIn = (sheet: HTMLElement): string | undefined =>
  Array.from(sheet.querySelectorAll('h1, h2, h3, h4, h5, h6, p, li, td, th, pre'), ({ textContent }) => textContent.trim().split('\n')[0])
    .find(Boolean)
    ?.slice(0, 200);

/** A printed file has the title that its window had. */
export async function titled<Result>(title: string, work: () => Promise<Result>): Promise<Result> {
  const own = document.title;
  document.title = title;
  try {
    return await work();
  } finally {
    document.title = own;
  }
}

async function askPath(defaultPath: string): Promise<string | undefined> {
  const filters = [{ name: '.pdf', extensions: ['pdf'] }];
  const question = { defaultPath, message: 'Enter PDF export name with .pdf extension', filters };
  const path = await shell.showSaveDialog(question).catch((error) => void alert('ERROR', { detail: problemText(error) }));
  if (!path || !globalThis.QZ_ISMAS || /\.pdf$/i.test(path)) return path;
  await alert(wrongName);
  return undefined;
}

/** The window prints itself, and on paper shows nothing but this sheet. */
async function layOut(markup: string, hasPicturesInLines: boolean): Promise<HTMLElement> {
  const sheet = Object.assign(document.createElement('div'), { className: 'pdf-sheet', dir: 'auto', innerHTML: sanitise(markup) });
  sheet.dataset.theme = 'light';
  document.body.append(sheet);
  const pictures = [...sheet.querySelectorAll('img')];
  const areShown = await Promise.all(
    pictures.map((picture) =>
      picture.decode().then(
        () => hasPicturesInLines || isAlone(picture),
        () => false,
      ),
    ),
  );
  for (const [index, picture] of pictures.entries()) if (!areShown[index]) picture.replaceWith(nameOf(picture));
  for (const player of sheet.querySelectorAll('video, audio')) {
    const href = player.getAttribute('src') ?? '';
    // The address of a file in a folder says nothing on paper.
    const isReachable = /^https?:/.test(href);
    player.replaceWith(
      isReachable ? Object.assign(document.createElement('a'), { href, textContent: href }) : nameOf({ alt: player.localName }),
    );
  }
  await document.fonts.ready;
  // A quote that is higher than a page has to be broken, and loses its bar.
  for (const quote of sheet.querySelectorAll('blockquote')) quote.classList.toggle('is-broken', quote.offsetHeight > pageHeight);
  return sheet;
}

/** Pictures are printed where a paragraph holds nothing else; among words their names stand. */
function isAlone(picture: HTMLImageElement): boolean {
  const paragraph = picture.parentElement;
  return paragraph?.localName === 'p' && !paragraph.closest('li, table') && !paragraph.textContent.trim();
}

function nameOf({ alt }: { readonly alt: string }): HTMLElement {
  return Object.assign(document.createElement('em'), { className: 'is-missing', textContent: `[${alt || 'image'}]` });
}
