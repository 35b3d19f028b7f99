import { display_ActionIndicator } from '#common/utils/notices.ts';

/** The types of documents that a file picker offers. */
export const documentTypes = '.pdf,.docx,.txt,.md,.markdown,.csv,.tsv,.json,.vtt,.srt';

/** How long a PDF may take, in milliseconds. */
const patience = 60_000;

/** The most that the text of a document may take when it is unpacked, in bytes. */
const longest = 200e6;

/** The words of a document. The user is told why there are none, and the work ends with an `AbortError`. */
export async function readDocument(file: File): Promise<string> {
  const isPdf = /\.pdf$/i.test(file.name) || file.type === 'application/pdf';
  const kind = isPdf ? 'PDF' : 'document';
  try {
    const text = (await (isPdf ? readPdf(file) : /\.docx$/i.test(file.name) ? readWord(file) : readText(file))).trim();
    if (!text) throw new Unreadable(`No text could be extracted from this ${kind}.`);
    return text;
  } catch (error) {
    if (!(error instanceof Unreadable)) console.error(error);
    display_ActionIndicator(error instanceof Unreadable ? error.message : `Failed to read ${isPdf ? 'PDF' : file.name}.`, 6000);
    throw new DOMException('', 'AbortError');
  }
}

class Unreadable extends Error {}

async function readPdf(file: File): Promise<string> {
  const { openPdf } = await import('../designs/viewers/pdf.ts');
  const loading = openPdf(await file.arrayBuffer());
  const timer = setTimeout(() => void loading.destroy(), patience);
  const end = Date.now() + patience;
  try {
    const pdf = await loading.promise;
    const pages: string[] = [];
    for (let number = 1; number <= pdf.numPages; number++) {
      const { items } = await (await pdf.getPage(number)).getTextContent();
      pages.push(items.map((item) => ('str' in item ? item.str + (item.hasEOL ? '\n' : '') : '')).join(''));
    }
    return pages.join('\n\n');
  } catch (error) {
    throw Date.now() >= end ? new Unreadable('PDF processing timed out. Try a smaller file.') : error;
  } finally {
    clearTimeout(timer);
    void loading.destroy();
  }
}

/** A letter that is not valid tells of a file that holds no text. */
async function readText(file: File): Promise<string> {
  return new TextDecoder('utf-8', { fatal: true }).decode(await file.arrayBuffer());
}

async function readWord(file: File): Promise<string> {
  const { unzipSync, strFromU8 } = await import('fflate');
  const isText = ({ name, originalSize }: { name: string; originalSize: number }) => name === 'word/document.xml' && originalSize < longest;
  const parts = unzipSync(new Uint8Array(await file.arrayBuffer()), { filter: isText });
  const xml = new DOMParser().parseFromString(strFromU8(parts['word/document.xml'] ?? new Uint8Array()), 'application/xml');
  const wordsOf = (paragraph: Element) => Array.from(paragraph.getElementsByTagName('w:t'), ({ textContent }) => textContent).join('');
  return Array.from(xml.getElementsByTagName('w:p'), wordsOf).join('\n');
}
