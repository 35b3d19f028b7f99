import type { IconName } from '#common/icons.ts';
import type { Command } from '#common/widgets/command.ts';
import { notice } from '#common/widgets/notice.ts';
import {
  chosenElements,
  type DesignDocument,
  type DesignElement,
  type designChanges,
  type ElementOf,
  pageOf,
} from '#contract/powerups/design.ts';
import type { Stage } from '#stage/Stage.ts';

type DesignStage = Stage<DesignDocument>;
type Text = ElementOf<'text'>;

/** The fields that say where an element lies, and those that belong to it alone: a copied look has none of them. */
const place = ['id', 'type', 'x', 'y', 'w', 'h', 'rot', 'g', 'name', 'hidden', 'lock', 'anim', 'link'];
/** What the elements of each type say or show. All their other fields are their look. */
const contents: Readonly<Record<DesignElement['type'], readonly string[]>> = {
  text: ['text', 'list'],
  shape: ['shape'],
  image: ['src', 'nw', 'nh', 'fit', 'zoom', 'ox', 'oy', 'prompt'],
  line: ['from', 'to'],
  icon: ['icon'],
  chart: ['kind', 'data', 'unit', 'max', 'series'],
  table: ['rows', 'widths', 'header'],
  qr: ['data', 'm', 'n', 'mfor'],
  map: ['focus', 'regions'],
  clip: ['src', 'poster', 'vw', 'vh', 'vdur', 'trim', 'vol', 'events', 'zooms'],
};

/** The element whose styles were copied last, in any design of this window. */
let copied: DesignElement | undefined;

const selectedElements = ({ selection, work }: DesignStage) => chosenElements(pageOf(work.document)?.els ?? [], selection.ids);

/** A command for all words of what is selected; chosen letters have commands of their own. */
const letters = (label: string, icon: IconName, key: string, isOn: (text: Text) => boolean, on: Partial<Text>): Command<DesignStage> => ({
  label,
  icon,
  keys: [key],
  run(stage) {
    const texts = selectedElements(stage).filter((element): element is Text => element.type === 'text' && !element.lock);
    const off = Object.fromEntries(Object.keys(on).map((name) => [name, undefined]));
    const fields = texts.every(isOn) ? off : on;
    if (texts.length > 0)
      stage.change<typeof designChanges, 'applyProps'>('applyProps', { els: texts.map(({ id }) => ({ ...fields, id })) });
  },
});

/** The commands for the look of what is selected in a design, by the keys that they have on the canvas. */
export const designLookCommands = {
  bold: letters('Bold', 'bold', 'Ctrl+b', ({ weight = 400 }) => weight >= 700, { weight: 700 }),
  italic: letters('Italic', 'italic', 'Ctrl+i', ({ italic }) => italic === true, { italic: true }),
  underline: letters('Underline', 'underline', 'Ctrl+u', ({ deco }) => deco === 'underline', { deco: 'underline' }),
  copyStyles: {
    label: 'Copy Styles',
    icon: 'color-picker',
    keys: ['Ctrl+Shift+c'],
    run(stage) {
      const [only, other] = selectedElements(stage);
      if (only && !other) copied = only;
      notice(only && !other ? 'Copied styles' : 'Select a single element to copy its styles');
    },
  },
  pasteStyles: {
    label: 'Paste Styles',
    icon: 'paint',
    keys: ['Ctrl+Shift+v'],
    isIdle: () => !copied,
    run(stage) {
      const els = selectedElements(stage).map((element) => ({ ...(copied && lookFor(element, copied)), id: element.id }));
      if (copied && els.length > 0) stage.change<typeof designChanges, 'applyTheme'>('applyTheme', { els });
    },
  },
} as const satisfies Readonly<Record<string, Command<DesignStage>>>;

/** The fields that give an element the look of another one. Those of another type have only shadow and opacity in common. */
function lookFor(element: DesignElement, { op, shadow, ...source }: DesignElement): Readonly<Record<string, unknown>> {
  if (element.type !== source.type) return { op, shadow };
  const isLook = (name: string) => !place.includes(name) && !contents[element.type].includes(name);
  const names = [...new Set([...Object.keys(element), ...Object.keys(source)])].filter(isLook);
  return { ...Object.fromEntries(names.map((name) => [name, Reflect.get(source, name)])), op, shadow };
}
