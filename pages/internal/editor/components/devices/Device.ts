import './devices.css';
import { svg } from 'lit';
import type { StyleInfo } from 'lit/directives/style-map.js';
import { getContrastColor } from '#common/utils/colours.ts';
import { keepingCorner } from '../../model/fit.ts';
import {
  colorRow,
  html,
  inlineStyle,
  PropertiesPanel,
  type Property,
  QZ_Component,
  switchBox,
  tones,
  withProperties,
} from '../base/kind.ts';
import { roundedRectPath } from '../base/path-data.ts';

/** The build of a device, in pixels of its natural size. */
export interface Build {
  readonly radius: number;
  readonly screenRadius: number;
  /** The shell beside the screen, then above and below it. */
  readonly bezel: readonly [side: number, top: number, bottom: number];
  /** The keys on each edge: where each begins, and how long it is. */
  readonly keys: Readonly<Record<'left' | 'right', readonly (readonly [top: number, length: number])[]>>;
}

/** SVG paths of what tells one device from another. */
export interface Details {
  /** Parts of the shell that reach into the screen. */
  readonly cutout?: string;
  /** Camera, speaker and keys in the face of the shell. */
  readonly fittings?: string;
  /** What the screen always shows. */
  readonly handle?: string;
}

/** How far keys stand out. */
const keyDepth = 3;

/** A phone or a tablet around an empty screen. Its shell scales evenly, and the screen takes what is left: round stays round. */
export abstract class Device extends withProperties(QZ_Component, {
  shellColor: tones.ink,
  fillColor: tones.paper,
  borderColor: tones.faint,
}) {
  override readonly hiddenControls: readonly string[] = ['interactJson'];
  protected abstract readonly build: Build;

  /** `middle` is half its width and `bottom` its height, in the units of the `build`. */
  protected abstract details(middle: number, bottom: number): Details;

  get defaultWidth(): number {
    return this.defaults.esize.width;
  }

  get defaultHeight(): number {
    return this.defaults.esize.height;
  }

  protected get keyColor(): string {
    return this.shellColor;
  }

  /** All its paths, in a box of `width` by `height` that `scale` brings to its size. */
  protected get paths() {
    const scale = Math.min(this.width / this.defaultWidth, this.height / this.defaultHeight);
    const [width, height] = scale > 0 ? [this.width / scale, this.height / scale] : [this.defaultWidth, this.defaultHeight];
    const { radius, screenRadius, bezel, keys } = this.build;
    const [side, top, bottom] = bezel;
    const keysAt = (x: number, all: Build['keys']['left']) =>
      all.map(([y, length]) => roundedRectPath(x, y, 2 * keyDepth, length, 1.5)).join('');
    return {
      scale,
      width,
      height,
      keys: keysAt(1, keys.left) + keysAt(width - 2 * keyDepth - 1, keys.right),
      shell: roundedRectPath(keyDepth + 1, 1, width - 2 * keyDepth - 2, height - 2, radius),
      screen: roundedRectPath(keyDepth + side, top, width - 2 * (keyDepth + side), height - top - bottom, screenRadius),
      ...this.details(width / 2, height),
    };
  }

  override draw() {
    const { width, height, keys, shell, screen, cutout = '', fittings = '', handle = '' } = this.paths;
    const { shellColor, fillColor, borderColor } = this;
    const edge = { stroke: borderColor, strokeWidth: 1.5 };
    const hollow = 'outlineStyle' in this && this.outlineStyle ? { ...edge, fill: fillColor } : undefined;
    const path = (data: string, paint: StyleInfo) => svg`<path d=${data} style=${inlineStyle(paint)} />`;
    return html`<svg class="device-body" viewBox="0 0 ${width} ${height}">
      ${path(keys, hollow ?? { fill: this.keyColor })}
      ${path(shell, hollow ?? { ...edge, fill: shellColor })}
      ${path(screen, hollow ?? { fill: fillColor })}
      ${path(cutout, hollow ?? { fill: shellColor })}
      ${path(fittings, { ...edge, fill: 'none' })}
      ${path(handle, { fill: getContrastColor(fillColor), opacity: 0.3 })}
    </svg>`;
  }
}

/** The property of devices that can be drawn in outline alone. */
export const outlineStyle = () => ({ outlineStyle: false });

/** An rgb or rgba text that is the fainter the lighter its colour is, down to the opacity `least`. */
export function fadeByBrightness(color: string, baseOpacity: number, least: number): string {
  const [red = 0, green = 0, blue = 0] = color.match(/\d+/g)?.map(Number) ?? [];
  const brightness = (299 * red + 587 * green + 114 * blue) / 1000;
  return `rgba(${red},${green},${blue},${Math.max(least, baseOpacity * (1 - brightness / 255)).toFixed(2)})`;
}

export class DeviceSettings extends PropertiesPanel<Device & { defaults: { outlineStyle?: boolean } }> {
  override controls(): unknown[] {
    return [
      colorRow('Shell', this.filling('shellColor')),
      colorRow('Screen', this.filling('fillColor')),
      colorRow('Outline', this.property('borderColor')),
      this.has('outlineStyle') && switchBox('Outline style', this.property('outlineStyle'), { width: 'wide' }),
      ...this.resetButtons(),
    ];
  }

  protected resetButtons(): unknown[] {
    const reset = (name: 'width' | 'height', natural: 'defaultWidth' | 'defaultHeight') => {
      const restore = () => this.edit((device) => keepingCorner(device, () => Object.assign(device, { [name]: device[natural] })));
      return html`<button class="qz-btn" @click=${restore}>Reset ${name}</button>`;
    };
    return [reset('width', 'defaultWidth'), reset('height', 'defaultHeight')];
  }

  /** A colour that ends the outline style, in the same step. */
  private filling(name: 'shellColor' | 'fillColor'): Property<string> {
    const assign = (color: string) => (device: Device) =>
      Object.assign(device, { [name]: color }, 'outlineStyle' in device && outlineStyle());
    return {
      value: this.property(name).value,
      write: (color) => this.edit(assign(color)),
      preview: (color) => this.preview(assign(color)),
    };
  }
}
