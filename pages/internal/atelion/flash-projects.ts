/*
 * Offers two ways on for a project of the former Flash editor: converting it to an HTML5 archive,
 * or opening it in that editor in the system browser. The dialog's body and footer are drawn from
 * two local variables, so each change of them needs a redraw to show. A successful conversion
 * swaps the buttons for a download link; a failed one closes the dialog and tells the user.
 */
import { html } from 'lit';
import { QZ_ProjectManager } from '#common/managers.ts';
import { QZ_Global } from '#common/QZ_Global.ts';
import { QZ_UserSession } from '#common/QZ_UserSession.ts';
import type { QZ_Project } from '#common/records/QZ_Project.ts';
import { shell } from '#common/shell.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { alert } from '#common/widgets/questions.ts';
import { mintKey } from '#subjects/account/window-key.ts';

/** No editor here opens a project of the former Flash editor: the user converts it, or goes to that editor. */
export async function openFlashDialog(project: QZ_Project): Promise<void> {
  let isConverting = false;
  let archive: string | undefined;
  // The flag is set and drawn before the service is called, which disables both buttons and keeps
  // a second click from starting another conversion.
  const convert = async (dialog: Dialog<void>) => {
    isConverting = true;
    dialog.redraw();
    archive = await convertFlashProject(project);
    isConverting = false;
    if (archive) return dialog.redraw();
    dialog.close();
    await alert('Unable to convert project to HTML5!');
  };
  const open = (dialog: Dialog<void>) => {
    dialog.close();
    void openFlashProject(project);
  };
  const text = () => (archive ? 'The HTML5 archive is ready.' : 'This project was made with the former Flash editor.');
  await openDialog({
    title: project.title,
    width: 460,
    body: () => html`<div class="qz-form">${isConverting ? busyLine('Converting to HTML5') : html`<p role="status">${text()}</p>`}</div>`,
    footer: (dialog) =>
      archive
        ? html`<a class="qz-btn is-main is-large" href=${archive}>Download</a>`
        : html`<button class="qz-btn is-large" ?disabled=${isConverting} @click=${() => open(dialog)}>Open in the Flash editor</button>
            <button class="qz-btn is-main is-large" ?disabled=${isConverting} @click=${() => convert(dialog)}>Convert to HTML5</button>`,
  });
}

/** The address of the archive; undefined when the service could not make it. */
async function convertFlashProject(project: QZ_Project): Promise<string | undefined> {
  // The key is made here, not by the service, so the address of the archive can be built from it
  // afterwards.
  const key = `app/lattico/fileexport/HTML_Flash_Export_${guidGenerator()}.zip`;
  const made = QZ_ProjectManager.exportFlashAsHTML5(project.title, key, `File_${guidGenerator()}`, project, QZ_UserSession.getUser());
  // A rejection is turned into the answer "fail", so callers see one kind of failure. Any other
  // answer counts as success.
  return (await made.catch(() => 'fail')) === 'fail' ? undefined : QZ_Global.getS3URL() + key;
}

async function openFlashProject({ id, permissionType }: QZ_Project): Promise<void> {
  // Not awaited, so the browser opens without waiting for the user to close the note.
  void alert(unsupported, { detail: otherBrowser });
  // A role that is missing, null or the text "null" becomes "Owner"; another one, such as
  // "Editor", passes unchanged.
  const perm = String(permissionType || 'null') === 'null' ? 'Owner' : permissionType;
  try {
    // The key is minted inside the try, so a failure there is told in the same way as one of the
    // shell.
    const query = new URLSearchParams({ editor: 'on', publicid: await mintKey(), projectid: id, perm, template: '' });
    await shell.openInSystemBrowser(`${QZ_Global.serverURL()}index.jsp?${query}`);
  } catch {
    await alert('Error opening...');
  }
}

const unsupported =
  'Note: We are experiencing issues with this old Flash Editor. And it is now officially unsupported, so do not log any support tickets.';
const otherBrowser =
  'If the project does not open in this browser, try in a different browser with flash player installed (Firefox with flash player installed works). Continue?';
