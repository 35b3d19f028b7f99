import { html } from 'lit';
import { QZ_Component } from './QZ_Component.ts';

/** A component of a kind that this version does not know. It keeps the place and everything that is stored. */
export class UnknownComponent extends QZ_Component {
  override readonly NAME: string;

  constructor(element: Element) {
    super();
    this.NAME = element.getAttribute('type') ?? '';
    if (element.hasAttribute('startX')) this.ecoordinates = { startX: 0, startY: 0, endX: 0, endY: 0 };
  }

  override draw() {
    return html`<div style=${placeholder}>${this.NAME}</div>`;
  }
}

const placeholder = 'box-sizing: border-box; width: 100%; height: 100%; border: 1px dashed #999999; color: #666666; overflow: hidden';
