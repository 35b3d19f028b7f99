import { type CodeEntry, codeEntriesOf } from '#contract/code-tree.ts';
import type { QZ_BuildFileModeManager } from '#contract/managers/QZ_BuildFileModeManager.ts';
import type { CodeFileRecord, CodeFilesRecord } from '#contract/records/CodeFileRecord.ts';
import type { Credentials } from '#contract/records/UserRecord.ts';

export type NewCodeFile = Pick<CodeFileRecord, 'id' | 'name' | 'importtype' | 'pageid' | 'metadata'>;

interface Place {
  readonly user: Credentials;
  readonly project: { readonly id: string; readonly company: string };
}

/** The files of a project as this window knows them. What the service has always wins: a change that it refuses is gone again. */
export class CodeFileList {
  files: readonly CodeFileRecord[] = [];
  entries: readonly CodeEntry[] = [];
  /** The ids of those whose code is being written, whoever asked for it. */
  writing: readonly string[] = [];
  isLoaded = false;
  private data: CodeFilesRecord | undefined;
  private requests = 0;

  constructor(
    private readonly manager: QZ_BuildFileModeManager,
    private readonly place: Place,
    private readonly changed: () => void = () => {},
  ) {}

  get lastType(): string | null {
    return this.data?.convertType ?? null;
  }

  find(id: string | undefined): CodeFileRecord | undefined {
    return this.files.find((file) => file.id === id);
  }

  /** Fetches the list. Of several answers that cross, the last one asked for counts. */
  async refresh(): Promise<void> {
    const { user, project } = this.place;
    const request = ++this.requests;
    const { files, data, writing } = await this.manager.listFiles(user, project.id, project.company);
    if (request !== this.requests) return;
    this.isLoaded = true;
    this.files = files;
    this.writing = writing;
    this.take(data);
  }

  /** Orders the files anew. Where somebody else has done so meanwhile, the same is done to their order. */
  async arrange(change: (entries: readonly CodeEntry[]) => CodeEntry[], convertType = this.lastType): Promise<void> {
    const { user, project } = this.place;
    this.entries = change(this.entries);
    this.changed();
    await this.confirmed(async () => {
      for (let newer: CodeFilesRecord | undefined = this.data; newer; ) {
        const tree = JSON.stringify(change(this.entriesIn(newer)));
        const data = { projectid: project.id, clientid: project.company, tree, convertType, version: newer.version };
        ({ newer } = await this.manager.saveData(user, data));
      }
    });
  }

  create(file: NewCodeFile): Promise<void> {
    const { user, project } = this.place;
    return this.confirmed(() => this.manager.createFile(user, { ...file, projectid: project.id }));
  }

  rename(id: string, name: string): Promise<void> {
    const { user, project } = this.place;
    return this.confirmed(() => this.manager.renameFile(user, name, id, project.id, project.company));
  }

  delete(id: string): Promise<void> {
    const { user, project } = this.place;
    return this.confirmed(() => this.manager.deleteFile(user, id, project.id, project.company));
  }

  /** Shows what the service has afterwards, also when it has refused. */
  private async confirmed(work: () => Promise<unknown>): Promise<void> {
    try {
      await work();
    } catch (error) {
      await this.refresh().catch(() => this.data && this.take(this.data));
      throw error;
    }
    await this.refresh();
  }

  private take(data: CodeFilesRecord): void {
    this.data = data;
    this.entries = this.entriesIn(data);
    this.changed();
  }

  private entriesIn({ tree }: CodeFilesRecord): CodeEntry[] {
    return codeEntriesOf(this.files, JSON.parse(tree));
  }
}
