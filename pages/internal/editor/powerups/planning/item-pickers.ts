import { html, nothing } from 'lit';
import { icon } from '#common/icons.ts';
import type { MenuItem } from '#common/widgets/menu.ts';
import type { ItemLabel } from '#contract/powerups/planning.ts';

/** The colours of labels, by the names that other boards know them by. */
export const labelColors: Readonly<Record<string, string>> = {
  green: '#61bd4f',
  yellow: '#f2d600',
  orange: '#ff9f1a',
  red: '#eb5a46',
  purple: '#c377e0',
  blue: '#0079bf',
  sky: '#00c2e0',
  lime: '#51e898',
  pink: '#ff78cb',
  black: '#344563',
};

/** What a file says of a label: those of the dialog have a colour and no words. */
export const labelName = ({ text, color }: ItemLabel): string =>
  text || (Object.entries(labelColors).find(([, each]) => each === color?.toLowerCase())?.[0] ?? color ?? '');

const priorities = { urgent: 'Urgent', high: 'High', medium: 'Medium', low: 'Low', '': 'No priority' };

export const priorityItems = (present: string | null | undefined, write: (priority: string) => void): MenuItem[] =>
  Object.entries(priorities).map(([priority, label]) => ({
    label,
    checked: priority === (present ?? '').toLowerCase(),
    run: () => write(priority),
  }));

/** A press gives the item a label of that colour, or takes those away. */
export function labelPicker(labels: readonly ItemLabel[], write: (labels: ItemLabel[]) => void): unknown {
  const swatch = ([name, color]: [string, string]) => {
    const others = labels.filter((label) => label.color?.toLowerCase() !== color);
    const isOn = others.length < labels.length;
    const toggle = () => write(isOn ? others : [...labels, { color, text: '' }]);
    return html`<button class="item-label" aria-label=${name} aria-pressed=${isOn} style="--color: ${color}" @click=${toggle}>${isOn ? icon('check') : nothing}</button>`;
  };
  return html`<div class="item-swatches">${Object.entries(labelColors).map(swatch)}</div>`;
}
