/*
 * Opens the view in which a document is written and ties a floating bar of tools to it. The view
 * gets the source and the offers for inserting; the bar then follows the selection, the focus,
 * scrolling and the size of the window. One abort signal ends the bar and the listeners on the
 * page as soon as the editor is destroyed.
 */
import type { Offer } from '../writing/SlashMenu.ts';
import type { Hears } from '../writing/Writable.ts';
import { DocumentSelectionBar } from './DocumentSelectionBar.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import { RichView } from './RichView.ts';
import { selectionTools } from './writing-tools.ts';

/** Opens the editor in which a document is written. */
export function openRichView(component: QZ_Document_ID, hears: Hears): RichView {
  const { editor } = component;
  const view = new RichView(
    component.source,
    () => offersOf(component),
    hears,
    () => component.inserting.link(),
  );
  const end = new AbortController();
  const bar = new DocumentSelectionBar(
    view,
    () => (component.surface === view && !component.isReadonly ? selectionTools(component, view) : undefined),
    (width) => view.changeSelected({ width }),
    end.signal,
  );
  const options = { signal: end.signal, passive: true };
  // The microtask lets the code that raised the event finish before the bar looks at the editor.
  for (const type of ['transaction', 'focus', 'blur'] as const) view.editor.on(type, () => queueMicrotask(bar.follow));
  editor.canvas.holder.addEventListener('scroll', bar.follow, options);
  // The sheet is looked up once, here. A view that is not inside one by now gets no listener for
  // its scrolling.
  view.element.closest('.written-sheet')?.addEventListener('scroll', bar.follow, options);
  addEventListener('resize', bar.follow, options);
  view.editor.on('destroy', () => end.abort());
  return view;
}

/**
 * The offers act through the component's inserting, not on the view. From here a table starts with
 * three rows and three columns, whereas the toolbar asks for the size.
 */
function offersOf(component: QZ_Document_ID): readonly Offer[] {
  const { inserting } = component;
  return [
    { label: 'Table', icon: 'table', words: 'grid rows columns', run: () => inserting.table(3, 3) },
    { label: 'Callout', icon: 'message-2', words: 'note tip warning info box', run: () => inserting.callout('info') },
    { label: 'Number', icon: 'circle-number-1', words: 'badge step', run: () => inserting.badge() },
    { label: 'Button', icon: 'square-rounded', words: 'action', run: () => void inserting.button() },
    { label: 'Label', icon: 'tag', words: 'tag chip', run: () => void inserting.label() },
    { label: 'Picture', icon: 'photo', words: 'image photo', run: () => void inserting.picture() },
    { label: 'Link to a component', icon: 'click', words: 'design board', run: () => void inserting.designLink() },
    { label: 'HTML block', icon: 'code', words: 'embed script live', run: () => void inserting.code() },
    { label: 'Web page', icon: 'world', words: 'embed frame video', run: () => void inserting.page() },
  ];
}
