/** The selector of what is never taken for a part of the page: the chat during a run, and what the autopilot itself shows. */
export const IGNORE = '[data-qz-autopilot-ignore]';

const ROLES = new Set([
  'button',
  'checkbox',
  'combobox',
  'link',
  'menuitem',
  'menuitemcheckbox',
  'menuitemradio',
  'option',
  'radio',
  'searchbox',
  'slider',
  'spinbutton',
  'switch',
  'tab',
  'textbox',
  'treeitem',
]);

/** Inputs that are named as their type is. */
const ownTypes = new Set(['checkbox', 'radio', 'file', 'range', 'color']);
const pressedTypes = new Set(['button', 'submit', 'reset']);

/** The kind of control that an element is, if it is one. `cursor` is that of what lies around it. */
export function controlKindOf(element: Element, style: CSSStyleDeclaration, cursor: string): string | undefined {
  const { localName: tag } = element;
  if (tag === 'button' || tag === 'summary') return 'button';
  if ((tag === 'a' || tag === 'area') && (element.hasAttribute('href') || element.hasAttribute('xlink:href'))) return 'link';
  if (tag === 'input') return inputKind(element as HTMLInputElement);
  if (tag === 'textarea') return 'textbox';
  if (tag === 'select') return 'select';
  const role = element.getAttribute('role');
  if (role && ROLES.has(role)) return role;
  const isEditable = (one: Element | null) => one instanceof HTMLElement && one.isContentEditable;
  if (isEditable(element) && !isEditable(element.parentElement)) return 'editable';
  if (style.pointerEvents === 'none') return undefined;
  return isPressed(element, style, cursor) ? 'clickable' : undefined;
}

function inputKind({ type }: HTMLInputElement): string | undefined {
  if (type === 'hidden') return undefined;
  if (pressedTypes.has(type)) return 'button';
  return ownTypes.has(type) ? type : 'input';
}

function isPressed(element: Element, style: CSSStyleDeclaration, cursor: string): boolean {
  if ('onclick' in element && element.onclick) return true;
  if (element.hasAttribute('tabindex') && (element as HTMLElement).tabIndex >= 0) return true;
  return style.cursor === 'pointer' && cursor !== 'pointer';
}

/** Text can be typed into these. */
export const isTypable = (kind: string): boolean => typable.has(kind);
const typable = new Set(['input', 'textbox', 'searchbox', 'combobox', 'spinbutton', 'select', 'editable']);
