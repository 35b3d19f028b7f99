/*
 * Carries out what a user picks for a document: it inserts callouts, tables, badges, buttons,
 * pictures, frames and links, and edits the selected object. Many methods wait for a dialog first,
 * so the insertion reads the view anew from the component and does nothing if none is open. Most
 * inserted objects pass through `add`, which collapses the selection so that selected content is
 * not replaced. The looks of the last badge and button are held here, and chosen colours also go
 * to the document, from which the next insertion takes them. Links have their own chain of
 * commands at the end, whose order matters.
 */
import type { ChainedCommands, CommandProps, Content } from '@tiptap/core';
import type { MarkType } from '@tiptap/pm/model';
import type { Transaction } from '@tiptap/pm/state';
import { lastingAddress } from '#common/media/picture-address.ts';
import type { QZ_Image } from '#common/records/QZ_Image.ts';
import { guidGenerator } from '#common/utils/ids.ts';
import { askText } from '#common/widgets/questions.ts';
import type { Remembered } from '#contract/powerups/written-document.ts';
import { pickDesignLink } from '../writing/rich-text/design-links.ts';
import { typedLink } from '../writing/rich-text/links.ts';
import { askBadge, askButton, askCode, askLink } from './dialogs.ts';
import type { Badge, Button } from './looks.ts';
import type { QZ_Document_ID } from './QZ_Document_ID.ts';
import type { RichView } from './RichView.ts';

/** Puts things into a document, where the user writes, and changes the one that is selected. */
export class Inserting {
  /**
   * Set by an insertion and by an edit, so the numbering goes on from whichever came last.
   */
  private lastBadge: Badge | undefined;
  private lastButton: Button | undefined;

  constructor(private readonly component: QZ_Document_ID) {}

  /** The user may have left while a dialog was open. */
  private get view(): RichView | undefined {
    return this.component.view;
  }

  callout(type: string): void {
    const { view } = this;
    // Three cases in turn: a callout around the caret only changes its type; otherwise the present
    // block becomes a callout; and where `setNode` reports that it cannot do this, a new callout
    // is inserted.
    if (view?.editor.isActive('callout')) view.edit((chain) => chain.updateAttributes('callout', { type }));
    else if (!view?.edit((chain) => chain.setNode('callout', { type })))
      view?.edit((chain) => chain.command(view.keepSelected).insertContent({ type: 'callout', attrs: { type } }));
  }

  table(rows: number, cols: number): void {
    const { view } = this;
    // A size with no rows or no columns inserts nothing.
    if (rows > 0 && cols > 0) view?.edit((chain) => chain.command(view.keepSelected).insertTable({ rows, cols, withHeaderRow: false }));
  }

  flexTable(): void {
    const { view } = this;
    // Nine cells, with the texts "Cell 1" to "Cell 9".
    const content = Array.from({ length: 9 }, (_, index) => ({ type: 'flexCell', content: [{ type: 'text', text: `Cell ${index + 1}` }] }));
    view?.edit((chain) => chain.command(view.keepSelected).insertContent({ type: 'flexTable', content }));
  }

  /** Numbers go on from the last one, in its colours or those that the document remembers. */
  badge(): void {
    const { numbering_bgcolor: bgcolor, numbering_txtcolor: txtcolor } = this.remembered;
    const last = this.lastBadge ?? this.badgeInText ?? { num: 0, bgcolor: '#1f6feb', txtcolor: '#ffffff' };
    // Later spreads win. After number 3 in red, with blue remembered by the document, the result
    // is number 4 in blue. An empty remembered colour is skipped, so the last badge keeps its own.
    // The new id must come last, or the badge would share that of the one it was copied from.
    const badge = { ...last, num: (last.num ?? 0) + 1, ...(bgcolor && { bgcolor }), ...(txtcolor && { txtcolor }), id: guidGenerator() };
    this.lastBadge = badge;
    this.object('qznumbering', badge);
  }

  async button(): Promise<void> {
    const { button_bgcolor, button_txtcolor, button_bordercolor, button_radius } = this.remembered;
    const remembered = { bgcolor: button_bgcolor, txtcolor: button_txtcolor, bordercolor: button_bordercolor, radius: button_radius };
    // Values that are undefined are dropped, because spreading them would wipe out what
    // `lastButton` has. An empty string stays and does override it.
    const known = Object.fromEntries(Object.entries(remembered).filter(([, value]) => value !== undefined));
    const button = await askButton({ ...this.lastButton, label: 'Button', ...known });
    if (!button) return;
    this.rememberButton(button);
    this.object('qzbutton', button);
  }

  async label(): Promise<void> {
    const text = await askText('Label', { label: 'Text', action: 'Insert' });
    if (text) this.object('qzlabel', { id: guidGenerator(), text });
  }

  /** Inserts a piece of code that the user writes, on a line of its own. */
  async code(): Promise<void> {
    const block = await askCode();
    const frame = { type: 'qzhtmlframe', attrs: { value: { block }, formats: { width: '100%' } } };
    // In the middle or at the end of a line, the line is split first. At offset 0 there is nothing
    // to split off, and doing so would leave an empty line above the frame. This runs after the
    // selection has been collapsed, so `$from` is the place of the insertion.
    if (block)
      this.add(frame, (chain) => chain.command(({ tr, commands }) => tr.selection.$from.parentOffset === 0 || commands.splitBlock()));
  }

  async page(): Promise<void> {
    const typed = await askText('Web page', { label: 'Address', value: 'https://', action: 'Embed' });
    const value = typed && typedLink(typed);
    if (!value) return;
    // The paragraph gives the user a line to write on below the page.
    this.add([{ type: 'embedframe', attrs: { value, formats: {} } }, { type: 'paragraph' }]);
  }

  emoji(text: string): void {
    this.add({ type: 'text', text });
  }

  async picture(replaces = false): Promise<void> {
    const library = await this.component.editor.use('imageController');
    const picture = await library?.pick();
    // The selection is looked at only after the library has closed. If no picture is selected by
    // then, the picked one is dropped rather than inserted somewhere else.
    if (picture && replaces && this.view?.editor.isActive('image')) this.view.changeSelected(shown(picture));
    else if (picture && !replaces) this.file(picture);
  }

  /** Inserts a picture where the user writes, or else at the end. */
  file(picture: QZ_Image): void {
    const image = { ...shown(picture), annotated: null, shadow: 'no', border: 'no' };
    // Without an open view the picture goes into the stored operations, with a line break behind
    // it.
    if (this.view) this.add({ type: 'image', attrs: image });
    else this.component.change('addtext', { ops: [{ insert: { image } }, { insert: '\n' }] });
  }

  /** Links the selected words, or changes the whole link in which the caret stands; without either, the address is written. */
  async link(): Promise<void> {
    const { editor } = this.view ?? {};
    if (!editor) return;
    const { href = '', target } = editor.getAttributes('link');
    const typed = await askLink({ address: href, isHere: target === '_self' });
    // `editor` was taken before the dialog opened and may have been destroyed since. A cancelled
    // dialog ends here too, while an empty address goes on and removes the link.
    if (!typed || editor.isDestroyed) return;
    if (!typed.address) {
      editor.chain().focus().command(wholeLink).unsetLink().run();
      return;
    }
    this.setLink(
      { href: typedLink(typed.address), target: typed.isHere ? '_self' : '_blank', internal: 'false', design: 'false' },
      typed.address,
    );
  }

  /** To point at the board leads out of the text. The user then goes on where they wrote. */
  async designLink(): Promise<void> {
    const { component } = this;
    // What `handOver` returns is needed to take up the writing again, so it is kept while the user
    // picks.
    const writing = component.handOver();
    const picked = await pickDesignLink(component.editor);
    if (!component.isOnCanvas) return;
    // The writing goes on even if nothing was picked. `setLink` needs a view, hence the wait for
    // `opened` before it.
    component.continueWriting(writing);
    await component.opened;
    if (picked) this.setLink({ href: picked.href, target: '_self', internal: 'true', design: 'true' }, picked.name);
  }

  private setLink(attrs: { href: string; target: string; internal: string; design: string }, text: string): void {
    const { editor } = this.view ?? {};
    if (!editor) return;
    const link = { type: 'link', attrs };
    // With a mere caret outside a link there are no words to mark, so `text` itself is written as
    // the link. The space behind it carries no mark.
    if (editor.state.selection.empty && !editor.isActive('link'))
      editor
        .chain()
        .focus()
        .insertContent([
          { type: 'text', text, marks: [link] },
          { type: 'text', text: ' ' },
        ])
        .run();
    else editor.chain().focus().command(wholeLink).setMark('link', attrs).command(withoutColor).command(behindLink).run();
  }

  /** Opens what edits the selected object. Afterwards the keys are the text's again. */
  async editSelected(): Promise<void> {
    await this.askAboutSelected();
    this.view?.editor.view.focus();
  }

  private async askAboutSelected(): Promise<void> {
    const { view } = this;
    const node = view?.selected;
    if (!view || !node) return;
    // `Object` turns a missing value into an empty object, so that its fields can be read below.
    // The address of an embedded page is a plain string and is therefore read from `attrs`
    // directly.
    const value = Object(node.attrs.value);
    if (node.type.name === 'qznumbering') {
      const badge = await askBadge(value);
      if (!badge) return;
      this.lastBadge = badge;
      // The badge keeps its id unless the dialog's answer brings one.
      view.changeSelected({ value: { id: value.id, ...badge } });
      // A colour that was left out is stored as an empty string, so that it replaces the one
      // remembered before.
      this.remember({ numbering_bgcolor: badge.bgcolor ?? '', numbering_txtcolor: badge.txtcolor ?? '' });
    } else if (node.type.name === 'qzbutton') {
      const button = await askButton(value);
      if (!button) return;
      view.changeSelected({ value: button });
      this.rememberButton(button);
    } else if (node.type.name === 'qzhtmlframe') {
      const block = await askCode(value.block);
      if (block) view.changeSelected({ value: { ...value, block } });
    } else if (node.type.name === 'qzlabel') {
      const text = await askText('Label', { label: 'Text', value: value.text, action: 'Save' });
      if (text) view.changeSelected({ value: { ...value, text } });
    } else if (node.type.name === 'embedframe') {
      const typed = await askText('Web page', { label: 'Address', value: String(node.attrs.value), action: 'Save' });
      if (typed) view.changeSelected({ value: typedLink(typed) });
    } else if (node.type.name === 'image') {
      const alt = await askText('Alternative text', { label: 'What it shows', value: node.attrs.alt, action: 'Save' });
      if (alt) view.changeSelected({ alt });
    }
  }

  /**
   * The space behind the object gives the caret a place in the text after it.
   */
  private object(type: string, value: object): void {
    this.add([
      { type, attrs: { value, formats: {} } },
      { type: 'text', text: ' ' },
    ]);
  }

  private add(content: Content, prepare = (chain: ChainedCommands) => chain): void {
    const { view } = this;
    // `prepare` can add steps between the collapsing of the selection and the insertion. All of
    // them run in one chain, and so in one transaction.
    if (view) prepare(view.editor.chain().focus().command(view.keepSelected)).insertContent(content).run();
  }

  /** The last number that stands in the text, for when the document was closed, or others have numbered. */
  private get badgeInText(): Badge | undefined {
    let last: Badge | undefined;
    // The walk goes in document order and each badge overwrites the one before, so the last one
    // remains.
    this.view?.editor.state.doc.descendants(({ type, attrs }) => {
      if (type.name === 'qznumbering') last = Object(attrs.value);
    });
    return last;
  }

  private get remembered(): Remembered {
    return this.component.document?.remData ?? {};
  }

  private rememberButton(button: Button): void {
    this.lastButton = button;
    const { bgcolor = '', txtcolor = '', bordercolor = '', radius } = button;
    const colors = { button_bgcolor: bgcolor, button_txtcolor: txtcolor, button_bordercolor: bordercolor };
    // Colours that are not set are remembered as empty, but a missing radius leaves the remembered
    // one alone.
    this.remember({ ...colors, ...(radius !== undefined && { button_radius: radius }) });
  }

  private remember(values: Remembered): void {
    const known: object = this.remembered;
    // Values that are already remembered cause no change of the document.
    if (Object.entries(values).some(([name, value]) => Reflect.get(known, name) !== value)) this.component.change('remember', values);
  }
}

const shown = ({ id, name }: QZ_Image) => ({ url: lastingAddress(id), alt: name ?? '' });

/** The one in which the caret stands; of selected words only these. */
const wholeLink = ({ tr, commands }: CommandProps): boolean => !tr.selection.empty || commands.extendMarkRange('link');

/** What is typed next is no link. */
function behindLink({ tr, commands }: CommandProps): boolean {
  // The selection is collapsed to its end first. The caret there would take up the link's mark,
  // which the next step removes from the stored marks.
  commands.setTextSelection(tr.selection.to);
  tr.removeStoredMark(tr.doc.type.schema.marks.link as MarkType);
  return true;
}

/** A link has the colour of links. */
function withoutColor({ tr }: { tr: Transaction }): boolean {
  const { from, to } = tr.selection;
  // Marks can be changed during the walk because that moves no positions.
  tr.doc.nodesBetween(from, to, (node, place) => {
    const mark = node.marks.find(({ type }) => type.name === 'other');
    if (!mark?.attrs.other?.color) return;
    // The mark holds several formats in one object. It is removed as a whole and set again with
    // what is left, so a size beside the colour, for example, survives.
    const { color: _, ...other } = mark.attrs.other;
    // Only the selected share of a text is changed: with 5 to 12 selected, a text of size 6 at 3
    // is touched from 5 to 9.
    const [start, end] = [Math.max(from, place), Math.min(to, place + node.nodeSize)];
    tr.removeMark(start, end, mark);
    if (Object.keys(other).length > 0) tr.addMark(start, end, mark.type.create({ other }));
  });
  return true;
}
