/*
 * Gives the map its settings panel and its toolbar. Both hand themselves to shared helpers that
 * build the display controls, so a change to those controls belongs in the helpers; only the
 * example prompts are set here.
 */
import { PowerUpPanel, PowerUpToolbar } from '../../base/PowerUpToolbar.ts';
import { displayRows, displayTools } from '../panels.ts';
import type { QZ_StrategyMap_ID } from './QZ_StrategyMap_ID.ts';

export class QZ_StrategyMap_IDSettings extends PowerUpPanel<QZ_StrategyMap_ID> {
  override controls() {
    return displayRows(this);
  }
}

const examples = [
  'Our way into three new markets',
  'A patrol along the coast of Norway',
  'Where our vans deliver in a day',
  'A march on Rome',
];

export class QZ_StrategyMap_IDQuickSettings extends PowerUpToolbar<QZ_StrategyMap_ID> {
  protected override readonly examples = examples;

  override controls() {
    return displayTools(this);
  }
}
