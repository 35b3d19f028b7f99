import { downloadWithNotice } from '#common/utils/download.ts';
import type { ArtifactTool, FromApplication, PickedFiles, ToApplication, ToolArguments } from '#contract/powerups/artifact/messages.ts';
import { readArtifact } from '#contract/powerups/artifact/record.ts';
import { Allowance, Failure, patienceForAI, withDeadline } from './Allowance.ts';
import type { ArtifactOwner } from './ArtifactView.ts';
import { Budget } from './Budget.ts';
import { withContents, withReferences } from './data-address.ts';

const minute = 60_000;
/** How long each may take, in milliseconds. */
const patience = { image: 175_000, pick: 5 * minute };
/** Questions of one application about the board at a time; a picker or a dialog may stand open for long. */
const mostOnBoard = 20;

export const SAVE_TYPES: Readonly<Record<string, string>> = {
  txt: 'text/plain',
  csv: 'text/csv',
  json: 'application/json',
  md: 'text/markdown',
  html: 'text/html',
  xml: 'application/xml',
  ics: 'text/calendar',
  svg: 'image/svg+xml',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  pdf: 'application/pdf',
  zip: 'application/zip',
  wav: 'audio/wav',
  webm: 'video/webm',
};

type Answer = ToApplication['answer'];

/** Answers what an application asks for, within limits, so that one that runs wild spends nothing of the user's. Each request has one answer. */
export class ToolDesk {
  private readonly allowance = new Allowance();
  /** An application that never ends would fill the disk, or hold the user in one question after another. */
  private readonly files = new Budget(20, minute);
  private readonly links = new Budget(10, minute);
  private atBoard = 0;
  private isPicking = false;
  /** The user is asked about a link. */
  private isLeading = false;
  /** Answers to an application that is gone are for nobody. */
  private run = 0;

  constructor(
    private readonly owner: ArtifactOwner,
    private readonly answer: (answer: Answer) => void,
  ) {}

  forget(): void {
    this.run++;
    this.allowance.forget();
    this.atBoard = 0;
    this.isPicking = false;
    this.owner.leaveBoard();
  }

  handle(request: { readonly reqid: unknown; readonly tool: ArtifactTool } & ToolArguments[ArtifactTool]): void {
    const { tool } = request;
    const work = Object.hasOwn(this.tools, tool) ? this.tools[tool] : undefined;
    // These two change nothing and cost nothing.
    const isFree = tool === 'saveFile' || tool === 'openLink';
    this.settle(request.reqid, async () => {
      if (this.owner.isReadonly && !isFree) throw new Failure('readonly');
      if (!work) throw new Failure('unknown-tool');
      return work(request as never);
    });
  }

  callBoard({ op, args, reqid }: FromApplication['board'], gesture: boolean): void {
    const { run } = this;
    this.settle(reqid, async () => {
      if (this.atBoard >= mostOnBoard) throw new Failure('busy');
      this.atBoard++;
      try {
        const { isOfLibrary } = this;
        const fields = Array.isArray(args) ? {} : Object(args);
        const answer = await this.owner.callBoard(String(op ?? ''), isOfLibrary ? withReferences(fields) : fields, gesture);
        return isOfLibrary ? await withContents(answer) : answer;
      } finally {
        if (run === this.run) this.atBoard--;
      }
    });
  }

  private readonly tools: { readonly [Name in ArtifactTool]: (request: ToolArguments[Name]) => unknown } = {
    ai: ({ prompt, opts }) => {
      const words = this.allowance.wordsOf(prompt);
      const { json, fast } = Object(opts);
      return this.allowance.spend(patienceForAI, () => this.owner.askAI(words, { json: Boolean(json), fast: Boolean(fast) }));
    },
    image: ({ prompt }) => {
      const words = this.allowance.wordsOf(prompt);
      return this.allowance.spend(patience.image, () => this.owner.drawPicture(words)).then((picked) => this.resolve(picked));
    },
    pickAsset: async ({ opts }) => {
      if (this.isPicking) throw new Failure('busy');
      const { accept } = Object(opts);
      const { run } = this;
      this.isPicking = true;
      try {
        return this.resolve(
          await withDeadline(patience.pick, this.owner.pickFile(accept === 'image' || accept === 'pdf' ? accept : 'any')),
        );
      } finally {
        if (run === this.run) this.isPicking = false;
      }
    },
    saveFile: ({ file }) => {
      const { name, content } = readFile(file);
      if (!this.files.allows()) throw new Failure('rate-limited');
      downloadWithNotice(content, name);
      return { saved: name };
    },
    openLink: ({ url }) => {
      const address = String(url ?? '').trim();
      if (address.length > 2000 || !/^https:\/\/[^\s"'<>]+$/i.test(address)) throw new Failure('bad-url');
      if (this.isLeading || !this.links.allows()) throw new Failure('rate-limited');
      this.isLeading = true;
      void this.owner.openLink(address).finally(() => {
        this.isLeading = false;
      });
      return { opened: true };
    },
  };

  /** An application of the library runs on a host that has none of the project's pictures. */
  private get isOfLibrary(): boolean {
    return readArtifact(this.owner.data).pointer.source === 'library';
  }

  /** Pictures of the project lie at the application's own host. */
  private resolve({ items }: PickedFiles): PickedFiles | Promise<PickedFiles> {
    if (this.isOfLibrary) return withContents({ items });
    const page = new URL(this.owner.getArtifactURL(), location.href);
    const at = (id: string) => {
      const address = new URL(encodeURIComponent(id), page);
      address.searchParams.set('t', page.searchParams.get('t') ?? '');
      return address.href;
    };
    return { items: items.map((item) => ({ ...item, url: item.url.replace(/^qzlib:(.*)$/, (_, id: string) => at(id)) })) };
  }

  private settle(reqid: unknown, work: () => Promise<unknown>): void {
    if (typeof reqid !== 'string' || reqid === '') return;
    const { run } = this;
    const end = (answer: Omit<Answer, 'reqid'>) => run === this.run && this.answer({ reqid, ...answer });
    work().then(
      (result) => end({ error: null, result }),
      (error: Error) => end({ error: error.message || 'failed' }),
    );
  }
}

/** A file as the application describes it, under a name that no system takes amiss. */
export function readFile(file: unknown): { name: string; content: Blob } {
  const { name: given, text, base64 } = Object(file) as Readonly<Record<string, unknown>>;
  const name = String(given ?? '')
    .replaceAll(/[^\w .()-]/g, '')
    .trim()
    .slice(0, 80);
  const [, extension = ''] = /\.([a-z]+)$/i.exec(name) ?? [];
  const type = Object.hasOwn(SAVE_TYPES, extension.toLowerCase()) ? SAVE_TYPES[extension.toLowerCase()] : undefined;
  if (!type || name.length < 3) throw new Failure('bad-name');
  if (typeof base64 === 'string' && base64) {
    if (base64.length > 28_000_000) throw new Failure('too-large');
    return { name, content: new Blob([bytesOf(base64)], { type }) };
  }
  if (typeof text !== 'string') throw new Failure('empty');
  if (text.length > 5_000_000) throw new Failure('too-large');
  // Programs for spreadsheets need this mark to know the encoding.
  const mark = type === 'text/csv' ? '\uFEFF' : '';
  return { name, content: new Blob([mark + text], { type: `${type};charset=utf-8` }) };
}

function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  try {
    return Uint8Array.from(atob(base64), (letter) => letter.charCodeAt(0));
  } catch {
    throw new Failure('bad-data');
  }
}
