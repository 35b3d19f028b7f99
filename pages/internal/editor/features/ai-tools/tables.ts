/*
 * Shows a generated table and lets the user add it to the page or copy it. The result that is kept
 * is the JSON text, not the markup: the preview is built from it, and adding and copying parse it
 * again for the bare cells.
 */
import { html } from 'lit';
import { unsafeHTML } from 'lit/directives/unsafe-html.js';
import { icon } from '#common/icons.ts';
import { tellProblem } from '#common/problems.ts';
import { htmlEncode } from '#common/utils/escaping.ts';
import type { AIAnswer } from '#contract/ai/requests.ts';
import { loadAITools } from '../../generating/load-ai-tools.ts';
import type { ToolPanels } from './ToolPanels.ts';

/** The HTML of a table whose first row has the headings; nothing for a text that holds none. */
export function generateHTMLTable(text: string): string {
  try {
    // The first row becomes the headings. Bad JSON, a missing grid or a row that is null throws,
    // and the result is an empty string; an empty grid still gives a table, with an empty heading
    // row.
    const [headers, ...rows] = (JSON.parse(text) as { datagrid: unknown[][] }).datagrid;
    const row = (cells: readonly unknown[] = [], name: 'th' | 'td') =>
      `<tr>${cells.map((cell) => `<${name}>${htmlEncode(String(cell ?? ''))}</${name}>`).join('')}</tr>`;
    return `<table border="1"><thead>${row(headers, 'th')}</thead><tbody>${rows.map((cells) => row(cells, 'td')).join('')}</tbody></table>`;
  } catch {
    return '';
  }
}

export const tableResult = {
  read({ data }: AIAnswer): unknown {
    const text = String(data?.generatedtable ?? '');
    // The markup is built here only as a test of whether the text can be shown.
    return generateHTMLTable(text) ? text : undefined;
  },

  view(text: string, panels: ToolPanels): unknown {
    const { editor } = panels;
    const markup = generateHTMLTable(text);
    const done = () => {
      panels.stateOf('generate_table').result = undefined;
      editor.redraw();
    };
    const add = async () => {
      // Only the grid itself is passed on, again as text: an object whose datagrid is [["a"]]
      // becomes the string [["a"]].
      const generatedtable = JSON.stringify(JSON.parse(text).datagrid);
      const envelope = { aitype: 'gencomp', comp: 'QZ_AdvancedDataGrid', data: { generatedtable } };
      // The result is dropped only after success, so a failure to show it leaves the table here.
      await (await loadAITools(editor)).showResults(envelope).then(done, tellProblem);
    };
    const copy = () => {
      // A target that takes HTML gets the table; a plain one gets cells parted by tabs and rows by
      // line breaks.
      const types = {
        'text/html': markup,
        'text/plain': JSON.parse(text)
          .datagrid.map((row: unknown[]) => row.join('\t'))
          .join('\n'),
      };
      void navigator.clipboard.write([new ClipboardItem(types)]).catch(tellProblem);
    };
    return html`<div class="ai-tool-table">${unsafeHTML(markup)}</div>
      <div class="qz-line">
        <button class="qz-btn is-main" @click=${add}>${icon('plus')}Add to page</button>
        <button class="qz-btn" @click=${copy}>Copy</button>
        <button class="qz-btn" @click=${done}>New table</button>
      </div>`;
  },
};
