import type { EditorController } from '../../canvas/EditorController.ts';
import { hasInteractions } from '../../model/interactions.ts';
import type { QZ_Component } from '../../model/QZ_Component.ts';

interface Step {
  title: string;
  text: string;
  /** The last step has none: the user closes it. */
  isDone?(editor: EditorController, components: readonly QZ_Component[]): boolean;
}

/** The first steps, from an empty page to a prototype that plays. Each ends when its user has done it. */
export const steps: readonly Step[] = [
  {
    title: 'Draw a button',
    text: 'Press B, then drag on the page.',
    isDone: (editor, components) => editor.PLAYMODE || components.length > 0,
  },
  {
    title: 'Give it a word',
    text: 'Press Enter, type “Start”, then press Escape.',
    isDone: (editor, components) =>
      !editor.isEditing || components.some((component) => hasOwnWord(component) || hasInteractions(component)),
  },
  {
    title: 'Let it lead somewhere',
    text: 'At the right, press “Link to page…” and choose “New page”.',
    isDone: (_editor, components) => components.some(hasInteractions),
  },
  {
    title: 'Play it',
    text: 'Press “Play” at the top, and click your button.',
    isDone: ({ PLAYMODE, pageloaded }, components) => PLAYMODE && pageloaded && !components.some(hasInteractions),
  },
  {
    title: 'That is a prototype',
    text: 'Your button has led to the new page. Escape takes you back to drawing.',
  },
];

/** A new button has one already. */
function hasOwnWord(component: QZ_Component): boolean {
  const text: unknown = Reflect.get(component, 'text');
  return Boolean(text) && text !== 'Button';
}
