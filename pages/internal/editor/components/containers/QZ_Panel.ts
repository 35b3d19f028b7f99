/*
 * Draws a panel by passing its title, with the icon, into the coloured header band of the shared
 * base.
 */
import { withProperties } from '../base/kind.ts';
import { Headed, HeadedSettings } from './Titled.ts';

/** A box with a header. */
export class QZ_Panel extends withProperties(Headed, { text: 'Panel' }) {
  override readonly hasThemes = true;

  override draw() {
    return this.headed(this.heading());
  }
}

export class QZ_PanelSettings extends HeadedSettings {}
