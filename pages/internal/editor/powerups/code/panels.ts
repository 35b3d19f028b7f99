/*
 * Builds the controls for code blocks twice, for the settings panel and for the quick toolbar,
 * from the same languages, themes and switches. Each control gets a property: a value read from
 * the selected blocks, and a `write` that changes all of them through `panel.edit`. The toolbar
 * adds formatting, which works on a single block.
 */
import { dropDown, type Property, switchBox, toggleButton, toolButton } from '#common/widgets/controls.ts';
import { choiceItems } from '#common/widgets/fields/choices.ts';
import { codeLanguages } from '#contract/powerups/code.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { menuTool, PowerUpPanel, PowerUpToolbar } from '../base/PowerUpToolbar.ts';
import type { QZ_CodeBlock_ID } from './QZ_CodeBlock_ID.ts';

const themes = {
  default: 'Default',
  'duotone-light': 'Duotone light',
  eclipse: 'Eclipse',
  'erlang-dark': 'Erlang dark',
  'material-darker': 'Material darker',
  monokai: 'Monokai',
};

const languages = Object.fromEntries(codeLanguages.map(({ id, name }) => [id, name]));

function languageOf(panel: Settings<QZ_CodeBlock_ID>): Property<string> {
  // The set holds each language once, so a second entry means that the blocks differ, and the
  // value is then undefined. Two JavaScript blocks and a JSON one give "javascript" and "json", so
  // no language shows as chosen.
  const [id, other] = new Set(panel.components.map(({ codeLanguage }) => codeLanguage.id));
  const write = (chosen: string) => {
    // A block stores its language as the JSON of the whole entry, not as the id alone.
    const language = JSON.stringify(codeLanguages.find(({ id }) => id === chosen));
    panel.edit((block) => Object.assign(block, { language }));
  };
  return { value: other === undefined ? id : undefined, write };
}

/**
 * Label, property of the block and icon. `as const` keeps the property names literal, so
 * `switchOf` accepts no others.
 */
const switches = [
  ['Title bar', 'showTitleBar', 'layout-navbar'],
  ['Line numbers', 'showLineNumbers', 'list-numbers'],
  ['Wrap lines', 'lineWrap', 'text-wrap'],
] as const;

/** All take the opposite of what the first one has. */
function switchOf(panel: Settings<QZ_CodeBlock_ID>, name: (typeof switches)[number][1]): Property<boolean> {
  const write = (isOn: boolean) => panel.edit((block) => Object.assign(block, { [name]: isOn }));
  // Comparing with true makes this false, not undefined, when no block is selected.
  return { value: panel.components[0]?.[name] === true, write };
}

export class QZ_CodeBlock_IDSettings extends PowerUpPanel<QZ_CodeBlock_ID> {
  override controls() {
    return [
      dropDown('Language', languageOf(this), languages, { width: 'wide' }),
      dropDown('Theme', this.property('codeTheme'), themes, { width: 'wide' }),
      ...switches.map(([label, name]) => switchBox(label, switchOf(this, name), { width: 'wide' })),
    ];
  }
}

const examples = [
  'A function that checks an e-mail address',
  'A form for signing in, in HTML and CSS',
  'A query for the ten best customers, in SQL',
  'A script that renames the pictures of a folder, in Python',
];

export class QZ_CodeBlock_IDQuickSettings extends PowerUpToolbar<QZ_CodeBlock_ID> {
  protected override readonly examples = examples;

  override controls() {
    const [block, other] = this.components;
    // The last entry is a button only for a single block whose language can be formatted.
    // Otherwise it is false or undefined.
    return [
      dropDown('Language', languageOf(this), languages),
      menuTool('Theme', 'palette', choiceItems(this.property('codeTheme'), themes)),
      ...switches.map(([label, name, icon]) => toggleButton(label, switchOf(this, name), icon)),
      !other && block?.canFormat && toolButton('Format code', 'wand', () => void block.formatCode()),
    ];
  }
}
