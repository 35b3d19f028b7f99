/*
 * Reduces an SVG text to known drawing elements and to attributes that point nowhere outside the
 * picture. The first svg element is parsed, cleaned from the top down in place, and written out
 * again as XML.
 */
import { DomUtils } from 'htmlparser2';
import { parseShallow } from '../base/shallow.ts';
import { type Document, isElement, isTextNode, type ParsedElement } from './dom.ts';

/** What a drawing is made of. Nothing of it runs, moves, or holds another document. */
const parts = new Set(
  `svg g defs symbol use a switch view title desc style path rect circle ellipse line polyline polygon text tspan textPath image
  linearGradient radialGradient stop pattern clipPath mask marker filter feBlend feColorMatrix feComponentTransfer feComposite
  feConvolveMatrix feDiffuseLighting feDisplacementMap feDistantLight feDropShadow feFlood feFuncA feFuncB feFuncG feFuncR
  feGaussianBlur feImage feMerge feMergeNode feMorphology feOffset fePointLight feSpecularLighting feSpotLight feTile feTurbulence`.split(
    /\s+/,
  ),
);

/**
 * Takes a place within the picture, such as "#shape", or an embedded bitmap; an embedded SVG does
 * not match.
 */
const ownAddress = /^\s*(?:#|data:image\/(?:png|jpeg|gif|webp)[;,])/i;
/** A backslash can spell an address in another way. */
const leadsOutside = /@import|\\|(?:url|src|image|image-set)\(\s*(?:["']\s*)?(?!["'\s]|#|data:image\/(?:png|jpeg|gif|webp)[;,])/i;

/** A vector picture without scripts and addresses of others, whoever has sent it. Empty for a text that is none. */
export function cleanSvg(text: string): string {
  const picture = parseShallow(text, { xmlMode: true }).children.find((node) => isElement(node) && node.name === 'svg');
  if (!picture || !isElement(picture)) return '';
  clean(picture);
  // Has to come after the cleaning, which drops both declarations. Without them the result would
  // not be read as SVG on its own.
  Object.assign(picture.attribs, { xmlns: 'http://www.w3.org/2000/svg', 'xmlns:xlink': 'http://www.w3.org/1999/xlink' });
  return DomUtils.getOuterHTML(picture, { xmlMode: true });
}

function clean(element: ParsedElement): void {
  element.attribs = Object.fromEntries(Object.entries(element.attribs).filter(([name, value]) => isHarmless(name, value)));
  element.children = element.children.flatMap(function keep(node: Document['children'][number]): ParsedElement['children'] {
    if (isTextNode(node)) return [node];
    // The content is unwrapped and goes through the same choice as other nodes.
    if (node.type === 'cdata') return node.children.flatMap(keep);
    // An element that is not on the list goes with all it holds.
    if (!isElement(node) || !parts.has(node.name)) return [];
    if (node.name === 'style' && leadsOutside.test(DomUtils.textContent(node))) return [];
    clean(node);
    return [node];
  });
}

function isHarmless(name: string, value: string): boolean {
  if (name === 'href' || name === 'xlink:href') return ownAddress.test(value);
  // The name rules out handlers such as onclick; fill="url(#a)" stays, as it leads to the picture
  // itself.
  return (/^(?!on|xmlns$)[a-z][\w-]*$/i.test(name) || name === 'xml:space') && !leadsOutside.test(value);
}
