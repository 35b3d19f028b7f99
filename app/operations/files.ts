/*
 * Opens, saves, drafts and exports projects for the window that asks. That window's project folder
 * holds the working state; project files are opened into it and saved from it. Paths that a page
 * sends must be in the shell's set of chosen paths, and names inside a project folder must match a
 * pattern for their kind. Copied files are kept for the whole process instead, so they can be read
 * from another window.
 */
import { mkdir, realpath, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { pathToFileURL } from 'node:url';
import type { CopiedFile, FileOperations, NewProjectFiles, OpenedProject } from '#contract/main/files.ts';
import { deleteLeftDraft, openLeftDraft, recoverDraft, takeLeftDrafts } from '../files/left-drafts.ts';
import type { ProjectFolder } from '../files/ProjectFolder.ts';
import { createProjectFolder, projectFolderOf, withFile } from '../files/project-folders.ts';
import { replaceFile } from '../files/replace-file.ts';
import { dropUnpacked, unpack } from '../files/unpacked.ts';
import { openWithSystem } from '../shell/open-in-system-browser.ts';
import type { Asker, Implementation } from './asker.ts';

/** The copied files. They are in memory only: they outlast their window, and those of a protected file are not left on the disk. */
let copiedFiles: ReturnType<FileOperations['readCopiedFiles']> = Promise.resolve([]);

export const fileOperations: Implementation<FileOperations> = {
  async openProjectFile(asker, path, password) {
    const { folder } = await folderOf(asker);
    return withProjectFile(asker, path, async (file) => {
      // Undefined tells the page that the file did not open; no draft is looked for then.
      if (!(await folder.open(file, password))) return undefined;
      const draft = await recoverDraft(folder, password);
      return { ...(await describe(asker)), draft };
    });
  },
  unpackProjectFile: (asker, path, password) => unpack(asker.window, asker.shell, chosen(asker, path), password),
  dropUnpackedProject: ({ window }) => dropUnpacked(window),
  async createProject(asker, id, texts) {
    const { folder } = await folderOf(asker);
    await startProject(folder, id, texts);
    return describe(asker);
  },
  async createProjectFile(asker, path, id, texts) {
    // Builds the project in a folder of its own, so the one open in the asking window is
    // untouched. It is closed even when the save fails.
    const folder = await createProjectFolder();
    try {
      await startProject(folder, id, texts);
      await withProjectFile(asker, path, (file) => folder.save(file));
    } finally {
      await folder.close();
    }
  },
  async saveProjectFile(asker, path, password, replaces) {
    const { folder } = await folderOf(asker);
    return withProjectFile(asker, path, (file) => folder.save(file, password, replaces));
  },
  isProjectFileOurs: async (asker) => (await folderOf(asker)).folder.isFileOurs(),
  keepProjectDraft: async (asker, draft, password) => (await folderOf(asker)).folder.keepDraft(draft, password),
  dropProjectDraft: async (asker) => (await folderOf(asker)).folder.dropDraft(),
  // Registers the files of left drafts as chosen, so that later operations on their paths pass the
  // check in chosen().
  takeLeftDrafts: ({ shell }) => takeLeftDrafts((file) => shell.dialogs.chosenPaths.add(file)),
  async openProjectDraft(asker, id, password) {
    const { folder } = await folderOf(asker);
    return (await openLeftDraft(folder, id, password)) ? describe(asker) : undefined;
  },
  deleteLeftDraft: (_asker, id) => deleteLeftDraft(id),
  saveExport: (asker, path, content) => withProjectFile(asker, path, (file) => replaceFile(file, (newFile) => writeFile(newFile, content))),
  async saveExportFolder(asker, path, files) {
    const folder = chosen(asker, path);
    // With recursive, a folder that already exists is no error, and exporting into it again
    // replaces files of the same name.
    await mkdir(folder, { recursive: true }).catch(() => {
      throw new Error('There is a file of this name. Choose another name for the folder.');
    });
    for (const [name, content] of Object.entries(files))
      await replaceFile(join(folder, allowed(name, plainName)), (file) => writeFile(file, content));
  },
  openInVSCode: (asker, path) => void openWithSystem(`vscode://file${pathToFileURL(chosen(asker, path)).pathname}`),
  async readProjectText(asker, name) {
    const { folder } = await folderOf(asker);
    return folder.readText(allowed(name, texts));
  },
  async writeProjectText(asker, name, text) {
    const { folder } = await folderOf(asker);
    await folder.write(allowed(name, texts), text);
  },
  async storeProjectPicture(asker, name, content) {
    const { folder } = await folderOf(asker);
    // A string is the path of a file to copy, and must have been chosen by the user; anything else
    // is the content itself.
    if (typeof content === 'string') await folder.copyIn(allowed(name, pictures), chosen(asker, content));
    else await folder.write(allowed(name, pictures), content);
  },
  async keepCopiedFiles(asker, files) {
    const { folder } = await folderOf(asker);
    // The id names the file under images/, so it has to pass the picture pattern; an id with a
    // slash is refused, except below thumbnails/.
    const read = async ({ id, name, type }: CopiedFile) => ({
      id,
      name,
      type,
      bytes: await folder.read(allowed(`images/${id}`, pictures)),
    });
    // What the project itself has lost stays missing.
    copiedFiles = Promise.all(files.map((file) => read(file).catch(() => []))).then((all) => all.flat());
    // The promise was assigned before this wait, so a window that pastes meanwhile gets the new
    // files once they are read, not the former ones.
    await copiedFiles;
  },
  readCopiedFiles: () => copiedFiles,
  async removeFromProject(asker, name) {
    const { folder } = await folderOf(asker);
    await folder.remove(allowed(name, texts, pictures, revisionsOfPage));
  },
};

/**
 * Anchored at both ends, with no slash inside a part: pages/a.xml passes, pages/a/b.xml does not.
 */
const texts = /^(?:(?:project|images|category|trash)\.xml|(?:docs\/main|symbols)\.json|(?:pages|trash|revisions\/[^/]+)\/[^/]+\.xml)$/;
const pictures = /^images\/(?:thumbnails\/)?[^/]+$/;
/**
 * Begins with a word character and holds no slash, so index.html passes, while .env and ../a are
 * refused.
 */
const plainName = /^\w[\w.-]*$/;
/**
 * Matches a whole folder of revisions, such as revisions/p1, and is accepted for removal only.
 */
const revisionsOfPage = /^revisions\/[^/]+$/;

const folderOf = ({ window, shell }: Asker) => projectFolderOf(window, shell);

async function startProject(folder: ProjectFolder, id: string, texts: NewProjectFiles): Promise<void> {
  await folder.create(id, texts['project.xml']);
  await folder.write('category.xml', texts['category.xml']);
}

async function describe(asker: Asker): Promise<OpenedProject> {
  const { folder, address } = await folderOf(asker);
  return { id: folder.projectId, projectXml: (await folder.readText('project.xml')) ?? '', address };
}

/**
 * Returns the name unchanged, so that the check can stand right where the name is used.
 */
function allowed(name: string, ...kinds: RegExp[]): string {
  if (!kinds.some((kind) => kind.test(name))) throw new Error(`A project folder has no "${name}"`);
  return name;
}

/** A link and its file are one file, which only one window may have open. */
async function withProjectFile<Result>(asker: Asker, path: string, work: (file: string) => Promise<Result>): Promise<Result> {
  // The path is checked as the page gave it, before links are resolved. A file that does not exist
  // yet has no real path, so a first save goes on with the given one.
  const file = await realpath(chosen(asker, path)).catch(() => path);
  return withFile(file, asker.window, () => work(file));
}

/**
 * Compares the exact string: another spelling of a chosen path is refused.
 */
function chosen({ shell }: Asker, path: string): string {
  if (!shell.dialogs.chosenPaths.has(path)) throw new Error('The user has not chosen this file');
  return path;
}
