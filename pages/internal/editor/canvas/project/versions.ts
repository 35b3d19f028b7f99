import { html } from 'lit';
import { tellProblem } from '#common/problems.ts';
import { ageText } from '#common/records/dates.ts';
import { quotedWords } from '#common/utils/text.ts';
import { openDialog } from '#common/widgets/dialog.ts';
import { getMemberName } from '../../components/workshop/base/people.ts';
import { QZ_Page } from '../../model/QZ_Page.ts';
import { QZ_PagePool } from '../../model/QZ_PagePool.ts';
import { loadPage } from '../../model/saved/load-page.ts';
import type { PageDraft } from '../../store/Drafts.ts';
import type { EditorController } from '../EditorController.ts';

/**
 * Asks which of two versions the page shows. The other one becomes a page of its own, or a revision where the user may add no page.
 * False when that fails: then nothing has changed.
 */
export async function chooseVersion(editor: EditorController, page: QZ_Page, { data }: PageDraft): Promise<boolean> {
  const { data: saved } = page.pagedata;
  const takesOwn = await askForOwn(editor, page);
  const [other, name] = takesOwn ? [saved, 'version before mine'] : [data, 'my unsaved version'];
  try {
    const isKept = editor.rights.mayChangeSiteMap
      ? await addVersion(editor, other, `${page.pageName} (${name})`, page)
      : await (await editor.use('revisionController'))?.keep(await readVersion(other, page.eid), name, false);
    if (!isKept) return false;
    return !takesOwn || (await editor.editManager.replaceContent(page.eid, await readVersion(data, page.eid))) !== undefined;
  } catch (error) {
    tellProblem(error);
    return false;
  }
}

/** Adds a page with this content, behind another one or at the end. False when it could not be stored, which the user is told. */
export async function addVersion(editor: EditorController, text: string, name: string, beside?: QZ_Page): Promise<boolean> {
  const last = beside ?? QZ_PagePool.getPages().data.at(-1);
  const pages = await editor.use('pageController');
  return Boolean(last && (await pages?.addCopy(await readVersion(text, ''), last, name, { opens: !beside })));
}

export async function readVersion(text: string, eid: string): Promise<QZ_Page> {
  const page = Object.assign(new QZ_Page(), { eid });
  await loadPage(page, text);
  return page;
}

/**
 * Asks whether to keep the user's own version. To leave the page as it is needs no thought: that answer has the focus, and Escape gives it
 * too.
 */
async function askForOwn({ projectObj, rights }: EditorController, { pageName, pagedata }: QZ_Page): Promise<boolean> {
  const { updatedBy, updateDate } = pagedata;
  const writer = updatedBy && getMemberName(updatedBy, projectObj?.collaborators?.find(({ userid }) => userid === updatedBy)?.name);
  const by = writer ? ` by ${writer}` : ' elsewhere';
  const when = Number(updateDate) > 0 ? ` ${ageText(updateDate)}` : '';
  const place = rights.mayChangeSiteMap ? 'as a page of its own' : 'among the revisions of the page';
  const answer = await openDialog<boolean>({
    title: `“${quotedWords(pageName)}” was changed${by}${when}, after your last unsaved work on it.`,
    isQuestion: true,
    width: 440,
    body: () => `Both versions stay: the other one ${place}.`,
    footer: (dialog) => html`<button class="qz-btn is-large" @click=${() => dialog.close(true)}>Show my version</button>
      <button class="qz-btn is-main is-large" autofocus @click=${() => dialog.close(false)}>Leave the page as it is</button>`,
  });
  return answer === true;
}
