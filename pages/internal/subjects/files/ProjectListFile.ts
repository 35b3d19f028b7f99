import { shell } from '#common/shell.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { ProjectText } from '#contract/main/files.ts';
import { taskQueue } from '#contract/task-queue.ts';

interface Format<Entry> {
  readonly root: string;
  readonly element: string;
  /** Nothing for an element that is of no use. */
  read(attribute: (name: string) => string): Entry | undefined;
  /** The entry's attributes in their order. */
  write(entry: Entry): Record<string, string>;
}

const inTurn = taskQueue();

/** A flat list in the folder of the open file. Of a damaged one, what can be read counts. */
export class ProjectListFile<Entry> {
  constructor(
    private readonly file: ProjectText,
    private readonly format: Format<Entry>,
  ) {}

  async read(): Promise<Entry[]> {
    const text = await shell.readProjectText(this.file);
    const elements = new DOMParser().parseFromString(text ?? '', 'text/html').querySelectorAll(this.format.element);
    return [...elements].flatMap((element) => this.format.read((name) => element.getAttribute(name) ?? '') ?? []);
  }

  /** One change after another, each to what the one before has written. */
  change(change: (entries: Entry[]) => Entry[]): Promise<void> {
    const { root, element } = this.format;
    const attribute = ([name, value]: [string, string]) => ` ${name}="${htmlEncode(value)}"`;
    const toElement = (entry: Entry) => `<${element}${Object.entries(this.format.write(entry)).map(attribute).join('')}></${element}>`;
    return inTurn(async () => {
      const entries = change(await this.read());
      await shell.writeProjectText(this.file, `<${root}>${entries.map(toElement).join('')}</${root}>`);
    });
  }
}

/** An id becomes the name of a file. */
export const isFileName = (id: string): boolean => /^[\w-]+$/.test(id);

/** A date that cannot be read is now. */
export const storedDate = (text: string): Date => new Date(Date.parse(text) || Date.now());
