/*
 * Builds the list editors for the widget properties that hold texts or icons, and the column
 * controls of a table. A widget's list is drawn from the selected values, but its callbacks read
 * the stored list when they are called and send a whole new list through setProps. Columns go
 * through table changes of the stage instead, which name the table by its id and the column by its
 * place.
 */
import { html, nothing } from 'lit';
import type { WireframeNode } from '#contract/powerups/wireframe.ts';
import type { wireframeChanges } from '../document/changes.ts';
import { tableOf } from '../document/tables.ts';
import { propKind } from '../drawing/props.ts';
import { WIDGETS, withDefaults } from '../drawing/registry.ts';
import { listOf } from '../drawing/values.ts';
import { human } from './human.ts';
import { listEditor } from './list-editor.ts';
import type { SelectedWidgets } from './SelectedWidgets.ts';

/** The lists of a widget, by their keys. Its icons belong to its items: they are moved, added and removed together, and drawn once. */
export function listProps(selected: SelectedWidgets): Map<string, unknown> {
  // The type of the first node decides which lists there are, so at least one node has to be
  // selected.
  const [node] = selected.nodes as readonly [WireframeNode];
  const kinds = Object.entries(WIDGETS.get(node.type)?.props ?? {}).map(([key, each]) => [key, propKind(each), each.label] as const);
  const hasBoth = ['items', 'icons'].every((key) => kinds.some(([each, kind]) => each === key && kind.endsWith('[]')));
  return new Map(
    kinds.flatMap(([key, kind, label]) => {
      if (kind !== 'string[]' && kind !== 'icon[]') return [];
      // The key stays in the map with nothing to draw, because the editor under `items` shows the
      // icons as well.
      if (hasBoth && key === 'icons') return [[key, nothing] as const];
      const keys = hasBoth && key === 'items' ? ['items', 'icons'] : [key];
      return [[key, editorFor(selected, keys, label ?? human(key), kind === 'icon[]')] as const];
    }),
  );
}

/** Lists that go together. Only a list that all selected widgets share can be edited. */
function editorFor(selected: SelectedWidgets, keys: readonly string[], label: string, isOfIcons: boolean): unknown {
  const [lead = '', second] = keys;
  const shown = keys.map((key) => selected.property(key).value);
  // A value that is undefined stands for widgets that differ; there is no common list whose rows
  // could be edited.
  if (shown.includes(undefined)) return html`<div class="qz-label is-wide">${label}<span class="qz-quiet">Mixed</span></div>`;
  const [first = [], icons = []] = shown.map(listOf);
  // Read anew at each call, with the defaults filled in, so that a change starts from what is
  // stored then and not from what was drawn.
  const listNow = (key: string) => listOf(withDefaults(selected.stored[0] ?? (selected.nodes[0] as WireframeNode))[key]);
  // All keys go into one setProps, which keeps items and icons in step when a row is moved or
  // removed.
  const change = (work: (list: string[], key: string) => string[]) =>
    selected.setProps(Object.fromEntries(keys.map((key) => [key, work([...listNow(key)], key)])));
  const withItem = (key: string, index: number, text: string) => {
    const list = [...listNow(key)];
    // Icons may be fewer than items: writing 'x' at index 2 of ['a'] gives ['a', '', 'x'].
    while (list.length <= index) list.push('');
    list[index] = text;
    return { [key]: list };
  };
  // A list of icons alone is its own lead; beside items, the icons are the second key.
  const writeIcon = (index: number, name: string) => selected.setProps(withItem(isOfIcons ? lead : (second ?? lead), index, name));
  return listEditor({
    label,
    addText: isOfIcons ? 'Add icon' : 'Add item',
    ...(isOfIcons ? { icons: first } : { items: first }),
    ...(second !== undefined && { icons: first.map((_, index) => icons[index] ?? '') }),
    names: selected.names(lead),
    stored: () => listNow(lead),
    write: (index, text) => selected.setProps(withItem(lead, index, text), text),
    writeIcon,
    preview: (index, text) => selected.stage.work.preview?.('setprops', { ids: selected.ids, props: withItem(lead, index, text) }),
    // The order [2, 0, 1] turns a, b, c into c, a, b. A missing icon becomes an empty one, so the
    // others stay with their items.
    order: (order) => change((list) => order.map((at) => list[at] ?? '')),
    remove: (index) => change((list) => list.toSpliced(index, 1)),
    // Three items are followed by 'Item 4'. The icons beside them are left as they are, since an
    // icon that is missing counts as empty.
    add: () => change((list, key) => (key === lead ? [...list, isOfIcons ? 'star' : `Item ${list.length + 1}`] : list)),
  });
}

const count = (number: number, name: string) => `${number} ${name}${number === 1 ? '' : 's'}`;

/** The columns of a table, and the way to its data. */
export function tableControls(selected: SelectedWidgets, node: WireframeNode, openSheet: ((id: string) => void) | undefined): unknown {
  const table = tableOf(node);
  if (!table) return nothing;
  const { stage } = selected;
  const { id } = node;
  const { titles, rows, grid } = table;
  const { header } = grid;
  const write = (i: number, text: string) => ({ id, text, path: { k: header ?? '', i } });
  const storedTitles = () => (selected.stored[0] && tableOf(selected.stored[0])?.titles) ?? titles;
  // A table may have more columns than titles; those without one get an empty title, so that each
  // column has its row.
  const columns = Array.from({ length: table.count }, (_, column) => titles[column] ?? '');
  return [
    header !== undefined && !grid.fixedCols
      ? listEditor({
          label: 'Columns',
          addText: 'Add column',
          items: columns,
          names: selected.names(header),
          stored: storedTitles,
          keepsOne: true,
          write: (index, text) => void stage.change<typeof wireframeChanges, 'write'>('write', write(index, text)),
          preview: (index, text) => stage.work.preview?.('write', write(index, text)),
          order: (order) => void stage.change<typeof wireframeChanges, 'ordercolumns'>('ordercolumns', { id, order }),
          remove: (at) => void stage.change<typeof wireframeChanges, 'deletecolumn'>('deletecolumn', { id, at }),
          add: () => void stage.change<typeof wireframeChanges, 'insertcolumn'>('insertcolumn', { id }),
        })
      : nothing,
    html`<div class="qz-label is-wide">
      Rows
      <div class="wireframe-data">
        <strong>${count(rows.length, 'row')} · ${count(table.count, 'column')}</strong>
        <span class="qz-quiet">Or double-click a cell on the canvas</span>
        <button type="button" class="qz-btn" @click=${() => openSheet?.(id)}>Edit data</button>
      </div>
    </div>`,
  ];
}
