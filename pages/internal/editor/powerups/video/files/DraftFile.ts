const lockOf = (name: string) => `film ${name}`;

/** A file that grows in the browser's own file system, and not in memory. */
export class DraftFile {
  /** The last one of this window, which somebody may still be saving. */
  private static last: DraftFile | undefined;

  private constructor(
    private readonly folder: FileSystemDirectoryHandle,
    private readonly name: string,
    readonly stream: FileSystemWritableFileStream,
    private readonly unlock: () => void,
  ) {}

  /** Nothing where the browser has no such file system. */
  static async open(): Promise<DraftFile | undefined> {
    try {
      DraftFile.last?.unlock();
      const folder = await (await navigator.storage.getDirectory()).getDirectoryHandle('films', { create: true });
      await removeOld(folder);
      const name = crypto.randomUUID();
      // As long as the window is there, no other one takes the file away.
      const unlock = await new Promise<() => void>((resolve) => {
        void navigator.locks.request(lockOf(name), () => new Promise<void>((free) => resolve(free)));
      });
      const file = await folder.getFileHandle(name, { create: true });
      DraftFile.last = new DraftFile(folder, name, await file.createWritable(), unlock);
      return DraftFile.last;
    } catch (error) {
      console.warn(error);
      return undefined;
    }
  }

  /** Once the stream is closed. */
  async file(type: string): Promise<Blob> {
    const file = await (await this.folder.getFileHandle(this.name)).getFile();
    return file.slice(0, file.size, type);
  }

  async remove(): Promise<void> {
    await this.stream.abort().catch(() => {});
    await this.folder.removeEntry(this.name).catch(() => {});
    this.unlock();
  }
}

async function removeOld(folder: FileSystemDirectoryHandle): Promise<void> {
  const { held = [] } = await navigator.locks.query();
  for await (const name of folder.keys()) {
    if (!held.some((lock) => lock.name === lockOf(name))) await folder.removeEntry(name).catch(() => {});
  }
}
