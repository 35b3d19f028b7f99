/*
 * Builds the tools for writing in a document. One set inserts things and stands in the toolbar;
 * the other depends on what is selected and goes from a selected object, over selected text, to
 * the place of the caret. Inserting goes through the component, while marks and tables are changed
 * by command chains on the view's editor. The values of the toggles are read while the tools are
 * built, so they must be built again after the selection changes.
 */
import type { ChainedCommands } from '@tiptap/core';
import { html } from 'lit';
import type { IconName } from '#common/icons.ts';
import { toggleButton, toolButton } from '#common/widgets/controls.ts';
import { pickEmoji } from '#common/widgets/emoji/pick-emoji.ts';
import { type MenuItem, openMenu } from '#common/widgets/menu.ts';
import { busyLine } from '#common/widgets/progress.ts';
import { contentsButton } from './contents-button.ts';
import { rewrites, rewritingTones } from './DocumentRewriting.ts';
import { calloutTypes } from './looks.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import type { RichView } from './RichView.ts';
import { pickTableSize } from './table-size.ts';

const split = html`<i class="qz-split"></i>`;
/**
 * The items are made when the menu opens, so their check marks fit the state at that moment.
 */
const menu = (label: string, name: IconName, items: () => MenuItem[]) =>
  toolButton(label, name, ({ currentTarget }) => openMenu(currentTarget as HTMLElement, items()));

/**
 * With a present type that one is checked. Without it the items carry no check mark at all, as
 * nothing is there yet to compare with.
 */
const calloutItems = (component: QZ_Document_ID, present?: string): MenuItem[] =>
  Object.entries(calloutTypes).map(([type, label]) => ({
    label,
    run: () => component.inserting.callout(type),
    ...(present && { checked: type === present }),
  }));

/**
 * The tools for somebody who writes: what can be put into the document. Pressing them leaves the focus, and with it the selection, in the
 * text.
 */
export function writingTools(component: QZ_Document_ID): unknown {
  const { inserting, rewriting } = component;
  // During a rewrite only its progress and the way to cancel it are offered, so nothing can be
  // inserted from here meanwhile.
  if (rewriting.isBusy) return [busyLine('Writing'), toolButton('Cancel', 'x', () => rewriting.cancel())];
  const sizes = ({ currentTarget }: Event) => pickTableSize(currentTarget as HTMLElement, (rows, cols) => inserting.table(rows, cols));
  const emoji = ({ currentTarget }: Event) => pickEmoji(currentTarget as HTMLElement, (emoji) => inserting.emoji(emoji));
  // Preventing the default of mousedown keeps the focus where it is; the click still arrives.
  return html`<div class="editor-text-toolbar written-tools" @mousedown=${(event: Event) => event.preventDefault()}>
    ${toolButton('Table', 'table', sizes)}${menu('Callout', 'message-2', () => calloutItems(component))}
    ${toolButton('Number', 'circle-number-1', () => inserting.badge())}${toolButton('Button', 'square-rounded', () => void inserting.button())}
    ${toolButton('Picture', 'photo', () => void inserting.picture())}${toolButton('Emoji', 'mood-smile', emoji)}
    ${menu('More', 'dots', () => [
      { label: 'Label…', icon: 'tag', run: () => void inserting.label() },
      { label: 'HTML block…', icon: 'code', run: () => void inserting.code() },
      { label: 'Web page…', icon: 'world', run: () => void inserting.page() },
      { label: 'Nine cells', icon: 'border-all', run: () => inserting.flexTable() },
    ])}
    ${split}${contentsButton(component)}
  </div>`;
}

/** The tools for what is selected; nothing where there is nothing to do. */
export function selectionTools(component: QZ_Document_ID, view: RichView): unknown {
  const { editor } = view;
  const { inserting } = component;
  const { selected } = view;
  const remove = toolButton('Delete', 'trash', () => editor.chain().focus().deleteSelection().run());
  // The order matters: pictures and embeds are selected nodes too, and would otherwise get the
  // general Edit button below.
  if (selected?.type.name === 'image') return [pictureTools(component, view, selected.attrs), remove];
  if (selected?.type.name === 'embed') return remove;
  if (selected) return [toolButton('Edit', 'pencil', () => void inserting.editSelected()), remove];
  // From here on no node is selected. Selected text gets the formats, and a mere caret gets tools
  // for what surrounds it.
  if (!editor.state.selection.empty) return formatTools(component, view);
  // These add up: a caret in a link within a table gets the tools for both.
  const tools = [
    editor.isActive('link') && toolButton('Edit link', 'link', () => void inserting.link()),
    editor.isActive('callout') && menu('Type of callout', 'message-2', () => calloutItems(component, editor.getAttributes('callout').type)),
    editor.isActive('table') && tableTools(view),
  ].filter(Boolean);
  // Undefined, not an empty list, says that there is nothing to show.
  return tools.length > 0 ? tools : undefined;
}

function pictureTools({ inserting }: QZ_Document_ID, view: RichView, attrs: Record<string, unknown>): unknown {
  // Pictures store "yes" and "no". Any other value, or none, shows as off, and the first press
  // writes "yes".
  const flag = (name: string) => ({
    value: attrs[name] === 'yes',
    write: (isOn: boolean) => view.changeSelected({ [name]: isOn ? 'yes' : 'no' }),
  });
  return [
    toggleButton('Shadow', flag('shadow'), 'shadow'),
    toggleButton('Border', flag('border'), 'border-outer'),
    toolButton('Alternative text', 'letter-t', () => void inserting.editSelected()),
    toolButton('Replace picture', 'photo-edit', () => void inserting.picture(true)),
  ];
}

function tableTools({ editor }: RichView): unknown {
  // Describes one change to the table as a step in a chain.
  const item = (label: string, change: (chain: ChainedCommands) => ChainedCommands): MenuItem => ({
    label,
    // The chain starts when the item is chosen, not when the menu is built, so it works on the
    // current state. Focus comes first because the menu may have taken it from the text.
    run: () => change(editor.chain().focus()).run(),
  });
  return [
    menu('Rows', 'layout-rows', () => [
      item('Insert row above', (chain) => chain.addRowBefore()),
      item('Insert row below', (chain) => chain.addRowAfter()),
      item('Header row', (chain) => chain.toggleHeaderRow()),
      item('Delete row', (chain) => chain.deleteRow()),
    ]),
    menu('Columns', 'layout-columns', () => [
      item('Insert column before', (chain) => chain.addColumnBefore()),
      item('Insert column after', (chain) => chain.addColumnAfter()),
      item('Delete column', (chain) => chain.deleteColumn()),
    ]),
    toolButton('Delete table', 'trash', () => editor.chain().focus().deleteTable().run()),
  ];
}

function formatTools(component: QZ_Document_ID, view: RichView): unknown {
  const { editor } = view;
  const { inserting } = component;
  // The name of the mark serves for both reading and toggling, so it must be one that the schema
  // knows.
  const toggle = (label: string, name: IconName, mark: string) => {
    const write = () => editor.chain().focus().toggleMark(mark).run();
    return toggleButton(label, { value: editor.isActive(mark), write }, name);
  };
  // A document without a tone of its own shows "nostyle" as checked.
  const tone = component.document?.aitone ?? 'nostyle';
  const toneItems = Object.entries(rewritingTones).map(([id, label]) => ({
    label,
    checked: id === tone,
    // The tone is stored with the document through a change, so it also holds for later rewrites
    // and not just for this selection.
    run: () => void component.change('setaitone', { tone: id }),
  }));
  return [
    toolButton('Turn into', 'pilcrow', ({ currentTarget }) => view.chooseType(currentTarget as HTMLElement)),
    split,
    toggle('Bold', 'bold', 'bold'),
    toggle('Italic', 'italic', 'italic'),
    toggle('Underline', 'underline', 'underline'),
    toggle('Strikethrough', 'strikethrough', 'strike'),
    toggle('Code', 'code', 'code'),
    toggleButton('Link', { value: editor.isActive('link'), write: () => void inserting.link() }, 'link'),
    split,
    menu('AI', 'sparkles', () => [
      ...Object.entries(rewrites).map(([kind, label]) => ({
        label,
        // Object.entries gives its keys as plain strings; the cast restores the type that they
        // have in the list.
        run: () => void component.rewriting.ask(view, kind as keyof typeof rewrites),
      })),
      'line',
      { label: 'Tone', items: toneItems },
    ]),
  ];
}
