/*
 * Lets the user pick one of two UI kits by its picture; a click closes the dialog with the
 * category of that kit, which becomes the answer, and undefined stands for no choice.
 */
import { html } from 'lit';
import { openDialog } from '#common/widgets/dialog.ts';

/**
 * Each entry holds the category to answer, the name shown with the picture, and a path drawn in a
 * box of 96 by 56. The const assertion makes them tuples, so the template can take them apart with
 * exact types.
 */
const styles = [
  ['qzofflineallcomps', 'Regular UI', 'M12.5 6.5h71v43h-71zM12.5 15.5h71M19.5 22.5h22v20h-22zM48 24.5h28M48 30.5h20M48.5 36.5h16v6h-16z'],
  [
    'qzofflinesketchcomps',
    'Sketchy UI',
    'M11 7q36-2 73-.5M83 5q2 22 .5 45M85 49q-37 2-73 .5M13 51q-2-22 0-46M12 16q34-2 71-.5M19 23l23-1l-1 21l-21-.5l.5-21M20 23l21 19M41 23l-21 19M48 25q7-2 14 0t14-1M48 31q10-2 20 0M48 37l17-1l-.5 7l-16-.5z',
  ],
] as const;

/** Asks for the kit that a new project starts with, and answers its category. */
export const chooseStyle = (): Promise<string | undefined> =>
  openDialog<string>({
    title: 'Select UI style',
    body: (dialog) => html`<p class="qz-quiet">Can be changed later inside the project</p>
      <div style="display: grid; grid-template-columns: 1fr 1fr; gap: 8px; margin-top: 12px">
        ${styles.map(
          ([category, name, picture]) => html`<button class="qz-element" style="cursor: pointer" @click=${() => dialog.close(category)}>
            <svg viewBox="0 0 96 56" style="width: 100%" aria-hidden="true"><path d=${picture} fill="none" stroke="currentColor" /></svg>${name}
          </button>`,
        )}
      </div>`,
  });
