/*
 * Tries a colour box and its picker in a browser, by keyboard and pointer. `fill` draws the box
 * with a property that logs a word for a preview and the code itself for a write, then draws it
 * again with what was written. The tests compare that log, so they see how often a change is
 * written as well as what comes of it.
 */
import { render } from 'lit';
import { beforeEach, expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { markWork } from '../place-beside-work.ts';
import { colorBox } from './color-box.ts';
import '#styles/index.css';

let log: string[] = [];

function fill(value: string | undefined): void {
  const property = {
    value,
    preview: () => log.push('preview'),
    write: (next: string) => {
      log.push(next);
      fill(next);
    },
  };
  render(colorBox('Fill', property), document.getElementById('panel') as HTMLElement);
}

const field = page.getByLabelText('Fill', { exact: true });
const openPicker = () => userEvent.click(page.getByRole('button', { name: /colour picker/ }));

beforeEach(() => {
  document.body.innerHTML = '<div id="panel" style="width: 120px"></div><textarea id="qzclipboard"></textarea>';
  localStorage.clear();
  log = [];
  fill('#43A785');
});

// `#f0f8` doubles its digits to `FF00FF88`, and half of 255 rounds up to 128, which is `80`. The
// last row is no colour: nothing is logged and the old code comes back.
test.each([
  { typed: 'ffc9a3', log: ['#FFC9A3'], shown: 'FFC9A3' },
  { typed: '#f0f8', log: ['#FF00FF88'], shown: 'FF00FF88' },
  { typed: 'rgba(255, 0, 0, 0.5)', log: ['#FF000080'], shown: 'FF000080' },
  { typed: 'background: oklch(0.7 0.1 200);', log: ['#40B1B7'], shown: '40B1B7' },
  { typed: 'transparent', log: ['#00000000'], shown: '00000000' },
  { typed: 'no colour', log: [], shown: '43A785' },
])('"$typed" typed writes $log', async ({ typed, log: expected, shown }) => {
  await userEvent.click(field);
  await userEvent.keyboard(typed);
  await userEvent.keyboard('{Enter}');
  expect([log, (field.element() as HTMLInputElement).value]).toEqual([expected, shown]);
});

// A press near the middle of the opacity slider may land on either side of one half, so codes that
// end in 7x and 8x both pass.
test.each([
  { label: 'Saturation and brightness', position: { x: 230, y: 10 }, written: /^#0AED/ },
  { label: 'Opacity', position: { x: 120, y: 6 }, written: /^#43A785(7|8)\w$/ },
  { label: 'Red, #E5484D', position: { x: 5, y: 5 }, written: /^#E5484D$/ },
])('a press on $label writes one colour', async ({ label, position, written }) => {
  await openPicker();
  await userEvent.click(page.getByLabelText(label, { exact: true }), { position });
  expect(log.filter((entry) => entry !== 'preview')).toEqual([expect.stringMatching(written)]);
});

test('a held arrow key on the plane previews at each step and writes once; Escape gives the focus back', async () => {
  await openPicker();
  // Three keydowns and one keyup: the plane has the focus from the opening, previews at each
  // keydown and writes at the keyup.
  await userEvent.keyboard('{ArrowDown>3/}{Escape}');
  expect(log).toEqual(['preview', 'preview', 'preview', expect.stringMatching(/^#/)]);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(document.activeElement?.className).toBe('qz-swatch');
});

test('Escape during a change keeps what was shown, and the picker goes with its button', async () => {
  await openPicker();
  // Escape closes the picker while the key is still down, so the write comes from the closing, and
  // the later keyup adds none.
  await userEvent.keyboard('{ArrowDown>}{Escape}{/ArrowDown}');
  expect(log).toEqual(['preview', expect.stringMatching(/^#/)]);
  await openPicker();
  render('', document.getElementById('panel') as HTMLElement);
  await expect.element(page.getByRole('dialog')).not.toBeInTheDocument();
  expect(document.activeElement?.id).toBe('qzclipboard');
});

test('of a row of colours one is a stop for the Tab key, and arrow keys go to the others', async () => {
  fill('#F2803D');
  await openPicker();
  page.getByLabelText('#F2803D').element().focus();
  // From place 9 of the palette, counted from 0, right goes to 10, and up goes back by a row of
  // eight to 2, `#C1C8C5`.
  await userEvent.keyboard('{ArrowRight}{ArrowUp}{Enter}');
  expect(log).toEqual(['#C1C8C5']);
});

test('the picker covers neither what is coloured nor its button', async () => {
  await page.viewport(1000, 700);
  // A string given to `style` is taken as its CSS text. The work fills 0 to 600 across and 40 to
  // 400 down, which leaves room at the right and below.
  const work = Object.assign(document.createElement('div'), { style: 'position: fixed; inset: 40px 400px 300px 0' });
  markWork(work);
  document.body.append(work);
  await openPicker();
  const box = (element: Element) => element.getBoundingClientRect();
  const picker = box(page.getByRole('dialog').element());
  const button = box(page.getByRole('button', { name: /colour picker/ }).element());
  // Two boxes overlap when they do so both across and down; edges that merely touch do not count.
  const covers = ({ left, top, right, bottom }: DOMRect) =>
    picker.left < right && picker.right > left && picker.top < bottom && picker.bottom > top;
  expect([covers(box(work)), covers(button), picker.right <= 1000, picker.bottom <= 700]).toEqual([false, false, true, true]);
});
