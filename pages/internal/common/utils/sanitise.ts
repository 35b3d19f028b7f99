import createPurifier, { type Config, type DOMPurify } from 'dompurify';
import { seenThroughService } from '../media/outside-picture.ts';

/** Removed with all that they hold, wherever markup comes from. `<base>`, `<meta>` and handlers of events never pass. */
const embedding = ['iframe', 'embed', 'script', 'object', 'link'];

/** What both kinds of markup have in common: a form is shown, not sent. */
const policy: Config = {
  ADD_FORBID_CONTENTS: [...embedding, 'font'],
  FORBID_ATTR: ['action', 'formaction', 'popover', 'popovertarget', 'popovertargetaction', 'command', 'commandfor'],
};

/** A link opens outside the application, and an address without a scheme would lead to a page of our own. */
function openOutside(link: Element): void {
  for (const name of ['href', 'xlink:href']) if (!/^\s*[a-z]+:/i.test(link.getAttribute(name) ?? '')) link.removeAttribute(name);
  link.setAttribute('target', '_blank');
  link.setAttribute('rel', 'noopener noreferrer');
}

/** The rooms' own parts, by their ids and class names. */
const ownNames = /(?:^|\s)(?:qz|editor-|dashboard-)/i;

/** Rich text keeps its look, but neither takes the place or the names of our own parts nor leads the window away. */
const forPages = (purifier: DOMPurify) => {
  purifier.addHook('uponSanitizeAttribute', (_element, attribute) => {
    if (/^(?:id|name|class|for|list)$/.test(attribute.attrName) && ownNames.test(attribute.attrValue)) attribute.keepAttr = false;
  });
  purifier.addHook('afterSanitizeAttributes', (element) => {
    const style = element.getAttribute('style');
    // A backslash can spell the word in another way.
    if (style && /position|\\/i.test(style)) (element as HTMLElement).style.removeProperty('position');
    if (element.matches('a, area')) openOutside(element);
  });
};
const pagePurifier = whenUsed(forPages);

/** What is only shown asks no other host: its author would learn who reads it. */
const shownPurifier = whenUsed((purifier) => {
  forPages(purifier);
  purifier.addHook('afterSanitizeAttributes', (element) => {
    for (const name of ['srcset', 'poster', 'background', 'autoplay']) element.removeAttribute(name);
    // A film may name its file in an element of its own.
    if (element.matches('video, audio')) element.setAttribute('preload', 'none');
    else if (element.localName !== 'source') throughService(element, 'src');
    if (element instanceof SVGElement && element.localName !== 'a') keepToItself(element);
    const style = element.getAttribute('style');
    if (style && /url\(|image-set|\\/i.test(style)) element.setAttribute('style', withoutAddresses(style));
  });
});

/** A part of a drawing may show a picture, and name in any attribute what it is filled, cut or blurred by: that lies in the same markup. */
function keepToItself(part: SVGElement): void {
  for (const name of ['href', 'xlink:href']) throughService(part, name);
  for (const { name, value } of [...part.attributes])
    if (name !== 'style' && /url\((?!\s*["']?#)|\\.*\(/i.test(value)) part.removeAttribute(name);
}

function throughService(element: Element, name: string): void {
  const address = element.getAttribute(name);
  if (address) element.setAttribute(name, seenThroughService(address));
}

/** What is filled or cut by another part of the same drawing asks nobody. */
const elsewhere = /url\((?!\s*["']?#)|image-set/i;

function withoutAddresses(style: string): string {
  const { style: declared } = Object.assign(document.createElement('i'), { style });
  for (const name of [...declared]) if (elsewhere.test(declared.getPropertyValue(name))) declared.removeProperty(name);
  return declared.cssText;
}

const blockPurifier = whenUsed(() => {});

const svgPurifier = whenUsed((purifier) => {
  purifier.addHook('uponSanitizeAttribute', (element, attribute) => {
    if (element.localName === 'use' && attribute.attrName.endsWith('href') && !attribute.attrValue.startsWith('#'))
      attribute.keepAttr = false;
  });
  purifier.addHook('afterSanitizeAttributes', (element) => element.localName === 'a' && openOutside(element));
});

/** Each takes a millisecond to make, and no window needs one for its first picture. */
function whenUsed(prepare: (purifier: DOMPurify) => void): () => DOMPurify {
  let made: DOMPurify | undefined;
  return () => {
    if (made) return made;
    made = createPurifier(window);
    prepare(made);
    return made;
  };
}

/** Markup from outside, made harmless for the page that shows it. */
export function sanitise(markup: string): string {
  return pagePurifier().sanitize(markup, { ...policy, FORBID_TAGS: [...embedding, 'style', 'form', 'dialog'] });
}

/** Markup made harmless that is shown and never read back: its pictures come through the service. */
export function sanitiseShown(markup: string): string {
  return shownPurifier().sanitize(markup, { ...policy, FORBID_TAGS: [...embedding, 'style', 'form', 'dialog'] });
}

/** Sanitises markup as `sanitiseShown` does, but returns nodes: the browser parses a large text only once. */
export function sanitisedNodes(markup: string): DocumentFragment {
  const nodes = shownPurifier().sanitize(markup, {
    ...policy,
    FORBID_TAGS: [...embedding, 'style', 'form', 'dialog'],
    RETURN_DOM_FRAGMENT: true,
  });
  return nodes ?? new DocumentFragment();
}

/** The HTML of a user's own block: it is shown in a frame of its own, so style sheets, forms and layout stay. */
export function sanitizeHTMLTags(html: string): string {
  return blockPurifier().sanitize(html, { ...policy, FORBID_TAGS: [...embedding, 'font'], ADD_ATTR: ['target'], FORCE_BODY: true });
}

/** Removes the bare tags of a whole document and leaves what stands between them; `sanitizeHTMLTags` makes the rest harmless. */
export function sanitizeHTML(text: string): string {
  return text.replace(/<\/?(?:html|head|body|link|meta|iframe|script|font)>/g, '');
}

/** An SVG text made harmless, with ids and class names of its own, so that it can stand inline beside others. */
export function sanitizeSvgData(svg: string): string {
  const allowed: Config = { USE_PROFILES: { svg: true, svgFilters: true }, ADD_TAGS: ['use'] };
  const picture = svgPurifier()
    .sanitize(svg, { ...allowed, RETURN_DOM_FRAGMENT: true })
    ?.querySelector('svg');
  if (!picture) return '';
  const suffix = `_${crypto.randomUUID().slice(0, 8)}`;
  const withOwnAddresses = (text: string) => text.replace(/url\((["']?)#([^"')]+)/g, `url($1#$2${suffix}`);
  for (const element of [picture, ...picture.querySelectorAll('*')]) {
    for (const attribute of element.attributes) {
      const { localName, value } = attribute;
      if (localName === 'id' || (localName === 'href' && value.startsWith('#'))) attribute.value = value + suffix;
      else if (localName === 'class') attribute.value = value.replace(/\S+/g, `$&${suffix}`);
      else if (value.includes('url(')) attribute.value = withOwnAddresses(value);
    }
    if (element.localName !== 'style') continue;
    const names = /([.#]-?[a-z_][\w-]*)(?=[^{}]*\{)/gi;
    element.textContent = withOwnAddresses(scoped(element.textContent)).replace(names, `$1${suffix}`);
    // A scope is the parent of its style sheet.
    picture.append(element);
  }
  return picture.outerHTML;
}

/** Rules that reach no further than the parent of their style sheet; the parser closes what the text leaves open. */
function scoped(css: string): string {
  const sheet = new CSSStyleSheet();
  sheet.replaceSync(css);
  return `@scope { ${[...sheet.cssRules].map((rule) => rule.cssText).join('\n')} }`;
}

/** Text, line breaks and links are all that a comment may hold. */
export function safeMessageHtml(html: string | null | undefined): string {
  if (!html) return '';
  const message = document.createElement('div');
  message.append(...messageParts(new DOMParser().parseFromString(html, 'text/html').body));
  return message.innerHTML;
}

function messageParts(parent: Node): (Node | string)[] {
  return [...parent.childNodes].flatMap((node) => {
    if (node instanceof Text) return node.data;
    if (!(node instanceof Element) || node.matches('script, style, template')) return [];
    if (node.localName === 'br') return document.createElement('br');
    const href = node.localName === 'a' ? (node.getAttribute('href')?.trim() ?? '') : '';
    if (!/^(?:https?|mailto):/i.test(href)) return messageParts(node);
    const link = document.createElement('a');
    for (const [name, value] of Object.entries({ href, target: '_blank', rel: 'noopener noreferrer' })) link.setAttribute(name, value);
    link.append(...messageParts(node));
    return link;
  });
}
