/*
 * Runs the dialog that turns a tree into a text or sends it off as a picture. Without an output it
 * shows the formats; with one it shows a preview to copy or download. The output, the problem and
 * the copied mark change only through show, which sets all three and redraws, so body and footer
 * agree. A picture is made after the dialog has closed with that answer.
 */
import './export-dialog.css';
import { html, nothing, type TemplateResult } from 'lit';
import type { IconName } from '#common/icons.ts';
import { copyToClipBoard4 } from '#common/utils/clipboard.ts';
import { downloadWithNotice } from '#common/utils/download.ts';
import { type Dialog, openDialog } from '#common/widgets/dialog.ts';
import { nodesOf, treeDepth } from '#contract/powerups/tree.ts';
import { formatCards } from '../../base/format-cards.ts';
import type { QZ_TreeDiagram_ID } from '../QZ_TreeDiagram_ID.ts';
import { buildExport, type FormatKey, type TreeFile, treeFormats } from './formats.ts';

const icons: Readonly<Record<FormatKey, IconName>> = { table: 'table', markdown: 'file-text', text: 'list', sitemap: 'sitemap' };

/** Offers the tree as a text to copy or download, or as a picture. */
export async function exportTree(diagram: QZ_TreeDiagram_ID): Promise<void> {
  let output: TreeFile | undefined;
  let [problem, copied] = ['', ''];
  // What next leaves out is cleared, so a call without it leads back to the formats and drops an
  // old message.
  const show = (dialog: Dialog<'image'>, next: { output?: TreeFile; problem?: string; copied?: string } = {}) => {
    output = next.output;
    problem = next.problem ?? '';
    copied = next.copied ?? '';
    dialog.redraw();
  };
  const pickFormat = (dialog: Dialog<'image'>, key: FormatKey) => {
    const { tree, flavour } = diagram;
    if (!tree) return show(dialog, { problem: 'Nothing to export yet.' });
    // The text is built once, here; preview, copy and download all use this content.
    try {
      show(dialog, { output: buildExport(key, tree, flavour) });
    } catch (error) {
      console.error(error);
      show(dialog, { problem: "Couldn't build this export." });
    }
  };
  const copy = async (dialog: Dialog<'image'>, output: TreeFile) => {
    // A refused clipboard leads to the fallback, whose answer decides between the two messages.
    // The output is passed to show again, or the preview would vanish.
    const isCopied = await copyToClipBoard4(output.content).then(
      () => true,
      () => copyFallback(),
    );
    show(dialog, {
      output,
      ...(isCopied ? { copied: 'Copied' } : { problem: 'The text could not be copied. Select it, and copy it with the keyboard.' }),
    });
  };
  // The cards follow the order of treeFormats. The picture comes last and is no text format, so
  // its key closes the dialog instead of building a file.
  const cards = (Object.keys(treeFormats) as FormatKey[]).map((key) => ({ ...treeFormats[key], key, icon: icons[key] }));
  const image = { label: 'Image', hint: 'As it stands on the board', icon: 'photo', key: 'image' } as const;
  const formatStep = (dialog: Dialog<'image'>) =>
    formatCards([...cards, image], ({ key }) => (key === 'image' ? dialog.close('image') : pickFormat(dialog, key)));
  const answer = await openDialog<'image'>({
    title: 'Export the tree',
    width: 560,
    body: (dialog) =>
      html`<div class="tree-export">${problem ? html`<p class="qz-error" role="alert">${problem}</p>` : nothing}${output ? outputStep(diagram, output) : formatStep(dialog)}</div>`,
    footer: (dialog) => {
      // The buttons keep the output they were drawn with, even if the variable changes later.
      const shown = output;
      if (!shown) return html`<button class="qz-btn" @click=${() => dialog.close()}>Cancel</button>`;
      const download = () => downloadWithNotice(new Blob([shown.content], { type: `${shown.mime};charset=utf-8` }), shown.filename);
      return html`<button class="qz-btn" @click=${() => show(dialog)}>Back</button>
        <button class="qz-btn" @click=${() => copy(dialog, shown)}>${copied || 'Copy'}</button>
        <button class="qz-btn is-main" @click=${download}>Download ${shown.filename}</button>`;
    },
  });
  // If the controller can't be had, nothing happens.
  if (answer === 'image') (await diagram.editor.use('exportController'))?.exportPictureOf(diagram);
}

function outputStep({ tree, flavour }: QZ_TreeDiagram_ID, { formatLabel, content }: TreeFile): TemplateResult {
  const depth = tree ? treeDepth(tree) : 1;
  return html`<p><b>${formatLabel}</b></p>
    <p class="qz-quiet">${nodesOf(tree).length} ${flavour.noun} · ${depth} ${depth === 1 ? 'level' : 'levels'}</p>
    <textarea class="qz-field qz-scroll" readonly rows="14" aria-label="Preview" .value=${content}></textarea>`;
}

/** The old way, for a window that may not use the clipboard; answers whether it has worked. */
function copyFallback(): boolean {
  // The command copies what is selected, so the preview must be in the page and hold the whole
  // text. The selection stays, ready for the keyboard if this fails.
  document.querySelector<HTMLTextAreaElement>('.tree-export textarea')?.select();
  return document.execCommand('copy');
}
