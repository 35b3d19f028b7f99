import { QZ_ProjectManager } from '#common/managers.ts';
import { problemText } from '#common/problems.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import { QZ_Project } from '#common/records/QZ_Project.ts';
import { uploadFile } from '#common/remote.ts';
import { shell } from '#common/shell.ts';
import { compress } from '#common/utils/compressed.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { alert } from '#common/widgets/questions.ts';
import { cutText } from '#contract/cut-text.ts';
import type { UnpackedProject } from '#contract/main/files.ts';
import type { ImportedProject } from '#contract/project-import.ts';
import { longestTitle } from '#contract/records/ProjectRecord.ts';
import { largestBatch } from '#contract/remote-call.ts';
import { askPassword } from '../../files/ask-password.ts';
import { drawingTypes, type ProjectFileKind, projectFileKindOf } from '../../files/kinds.ts';
import { logs } from '../attempt.ts';
import { readProject } from './read-project.ts';

let uploadingWire = false;

/**
 * Lets the user choose a project file of these kinds and makes it a project of the workspace; says how it went.
 * A protected file is opened on this machine. `showUpload` hears which kind is on its way, and when none is.
 */
export async function importProject(
  kinds: ProjectFileKind[],
  spaceId: string,
  showUpload: (kind?: ProjectFileKind) => void = () => {},
): Promise<QZ_Project | undefined> {
  if (uploadingWire) return undefined;
  uploadingWire = true;
  try {
    const [path] = await shell.showOpenDialog({ filters: [{ name: 'Quazel', extensions: kinds }] });
    if (!path) return undefined;
    const kind = projectFileKindOf(path);
    if (!path.toLowerCase().endsWith(`.${kind}`))
      throw new Error(`Only ${kinds.map((each) => `.${each}`).join(' or ')} files can be imported here.`);
    showUpload(kind);
    let unpacked = await shell.unpackProjectFile(path);
    if (!unpacked) {
      showUpload();
      const password = await askPassword(kind);
      if (!password) return undefined;
      showUpload(kind);
      unpacked = await shell.unpackProjectFile(path, password);
    }
    if (!unpacked) throw new Error('The password is wrong, or the file is damaged.');
    const project = await upload(unpacked, path, spaceId);
    await logs().announceCreated(project);
    void alert('Import completed.');
    return project;
  } catch (error) {
    void alert('Error Importing', { detail: problemText(error) });
    return undefined;
  } finally {
    await shell.dropUnpackedProject().catch(reportError);
    uploadingWire = false;
    showUpload();
  }
}

async function upload(unpacked: UnpackedProject, path: string, spaceId: string): Promise<QZ_Project> {
  const { content, blobs } = await readProject(unpacked);
  const description = new Blob([JSON.stringify(await asSent(content))]);
  const name = path.replace(/^.*[/\\]/, '');
  const title = cutText(name.replace(/\.\w+$/, '').trim() || name, longestTitle);
  const [pid, dtype] = [guidGenerator(), drawingTypes[projectFileKindOf(path)]];
  const fields = { pid, dtype, title, spaceId, length: String(description.size) };
  if ((await uploadFile('projectimport', fields, new File([description, ...blobs], name))).trim() === 'fail')
    throw new Error('The service could not read the project.');
  // The project is there, whatever becomes of the rest.
  const { company } = QZ_UserSession.getUser();
  const made = await QZ_ProjectManager.getProjectInfoData(company, pid).catch(() => null);
  const known = { id: pid, title, projectType: 'uidrawing', drawingType: dtype, spaceId, company };
  const project = made ? new QZ_Project().cast(made) : Object.assign(new QZ_Project(), known);
  const pages = content.pages.map(({ eid }) => eid);
  if (made?.takesPictures && pages.length > 0) shell.requestPictures({ project: pid, company: project.company, pages }).catch(reportError);
  return project;
}

/** In bytes: quotation marks and the like take twice their room on the way. */
const mostPlain = largestBatch / 2;

/** What is longer than a request may be goes compressed. A service that does not know of that misses `data`, and refuses it. */
async function asSent({ pages, trash, revisions, ...others }: ImportedProject) {
  const texts = [pages, trash, revisions].flat();
  if (new Blob(texts.map(({ data }) => data)).size < mostPlain) return { pages, trash, revisions, ...others };
  const packed = async <Text extends { readonly data: string }>(all: readonly Text[]) => {
    const sent: object[] = [];
    for (const { data, ...text } of all) sent.push({ ...text, compressedData: await compress(data) });
    return sent;
  };
  return { pages: await packed(pages), trash: await packed(trash), revisions: await packed(revisions), ...others };
}
