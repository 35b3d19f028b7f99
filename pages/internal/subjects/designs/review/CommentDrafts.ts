import { draftKey } from '#common/kept/drawer.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { readStored, removeStored, writeStored } from '#common/utils/storage.ts';
import type { DesignFilesController } from '../DesignFilesController.ts';

interface Draft {
  /** Sending it again after a lost answer does not post it twice. */
  readonly id: string;
  message: string;
}

/** What the user has typed at a design file and not sent, by the id of its thread; a new comment has none. It outlasts the window. */
export class CommentDrafts {
  private kept: Map<string, Draft> | undefined;

  constructor(private readonly file: DesignFilesController) {}

  read(thread: string): string {
    return this.all.get(thread)?.message ?? '';
  }

  write(thread: string, message: string): void {
    if (message) this.all.set(thread, { id: this.idOf(thread), message });
    else this.all.delete(thread);
    if (this.all.size > 0) writeStored(this.key, [...this.all]);
    else removeStored(this.key);
  }

  idOf(thread: string): string {
    return this.all.get(thread)?.id ?? guidGenerator();
  }

  /** A reply whose thread others have deleted is offered as a new comment. */
  offerReplyWithoutThread(): void {
    if (this.read('')) return;
    const threads = new Set(this.file.selectedDesignFile.versions.flatMap(({ comments }) => comments.map(({ id }) => id)));
    const left = [...this.all.keys()].find((thread) => !threads.has(thread));
    if (!left) return;
    this.write('', this.read(left));
    this.write(left, '');
  }

  private get key(): string {
    return draftKey('qzDesignComment', this.file.project.id);
  }

  private get all(): Map<string, Draft> {
    this.kept ??= new Map(this.readAll());
    return this.kept;
  }

  /** Former windows have kept the text of a single one. */
  private readAll(): [string, Draft][] {
    const stored = readStored<string | [string, Draft][]>(this.key) ?? [];
    return typeof stored === 'string' ? [['', { id: guidGenerator(), message: stored }]] : stored;
  }
}
