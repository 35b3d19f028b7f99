import { type RootPart, render } from 'lit';

/** Draws inside an SVG element. The library does so as in any other, but its types name only those of HTML. */
export const renderSVG = (value: unknown, element: SVGElement): RootPart => render(value, element as Element as HTMLElement);
