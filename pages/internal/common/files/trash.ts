import { shell } from '../shell.ts';
import { htmlEncode, htmlUnescape } from '../utils/escaping.ts';

/** A page in the trash of the open file; its text lies in `trash/`. */
export interface TrashedPage {
  eid: string;
  name: string;
  deletedBy: string;
  deleteDate: Date;
}

let writing = Promise.resolve();

export async function readTrashListing(): Promise<TrashedPage[]> {
  const text = await shell.readProjectText('trash.xml');
  return Array.from(new DOMParser().parseFromString(text ?? '', 'text/html').querySelectorAll('page'), (page) => {
    const read = (name: string) => page.getAttribute(name) ?? '';
    const deleteDate = new Date(Date.parse(read('createDate')) || Date.now());
    return { eid: read('eid'), name: htmlUnescape(read('name')), deletedBy: htmlUnescape(read('creator')), deleteDate };
  });
}

/** One change after another, each to what the one before has written. */
export function changeTrashListing(change: (pages: TrashedPage[]) => TrashedPage[]): Promise<void> {
  const write = async () =>
    shell.writeProjectText(
      'trash.xml',
      `<trash>${change(await readTrashListing())
        .map(toElement)
        .join('')}</trash>`,
    );
  writing = writing.then(write, write);
  return writing;
}

function toElement({ eid, name, deletedBy, deleteDate }: TrashedPage): string {
  // The format escapes its texts twice.
  const [creator, title] = [deletedBy, name].map((text) => htmlEncode(htmlEncode(text)));
  return `<page eid="${htmlEncode(eid)}" creator="${creator}" name="${title}" createDate="${deleteDate.toISOString()}"></page>`;
}
