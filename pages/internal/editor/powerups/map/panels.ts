/*
 * Turns the display properties of a map into controls, as rows for the full panel and as tools for
 * the toolbar. Both lists rest on `property`, which reads from the first component and writes to
 * all of them. Controls for the legend and the list depend on whether the first component has such
 * a property.
 */
import { type ChoiceOptions, choiceItems } from '#common/widgets/fields/choices.ts';
import type { QZ_Component } from '#editor/model/QZ_Component.ts';
import { choice, dropDown, numberBox, type Property, slider, switchBox, toggleButton } from '../../components/base/kind.ts';
import type { Settings } from '../../components/base/Settings.ts';
import { menuTool } from '../base/PowerUpToolbar.ts';
import type { listing, mapDisplay } from './MapPowerUp.ts';
import { mapStyles, mapTypes } from './styles.ts';

/**
 * The list and legend properties are optional because not every map has them. They are looked for
 * with `in` before their controls are offered.
 */
type Display = typeof mapDisplay & Partial<typeof listing> & { showLegend?: boolean };
type Panel = Settings<QZ_Component>;

const narrowest = 150;
const widest = 600;

/** The first one decides, and all take it. */
function property<Name extends keyof Display>(panel: Panel, name: Name): Property<NonNullable<Display[Name]>> {
  // Makes the function that is run on a component for a given value, shared by `write` and
  // `preview`. `Object.assign` sets the property like an ordinary assignment, so a setter on the
  // component runs.
  const assign = (value: unknown) => (map: QZ_Component) => void Object.assign(map, { [name]: value });
  return {
    value: (panel.components[0] as unknown as Display | undefined)?.[name] as NonNullable<Display[Name]> | undefined,
    write: (value) => panel.edit(assign(value)),
    preview: (value) => panel.preview(assign(value)),
  };
}

/** How the map is shown, for the full panel. */
export function displayRows(panel: Panel): unknown[] {
  const [first] = panel.components;
  const hasList = first !== undefined && 'showListing' in first;
  // Follows the first component alone: if its list is off, the width controls are left out even
  // when another map shows one.
  const isListed = hasList && property(panel, 'showListing').value === true;
  return [
    dropDown('Map style', property(panel, 'mapStyle') as Property<keyof typeof mapStyles>, mapStyles, { width: 'wide' }),
    choice('Map type', property(panel, 'mapType') as Property<keyof typeof mapTypes>, mapTypes),
    switchBox('Place names', property(panel, 'showLabels'), { width: 'wide' }),
    first && 'showLegend' in first && switchBox('Legend', property(panel, 'showLegend'), { width: 'wide' }),
    hasList && switchBox('List beside the map', property(panel, 'showListing'), { width: 'wide' }),
    isListed && slider('List width', property(panel, 'listingRatio'), { min: 10, max: 60, step: 1, toText: (value) => `${value}%` }),
    isListed &&
      numberBox('At most', property(panel, 'listingMaxWidth'), { min: narrowest, max: widest, decimals: 0, unit: 'px', width: 'wide' }),
  ];
}

/** How the map is shown, for the toolbar. */
export function displayTools(panel: Panel): unknown[] {
  const [first] = panel.components;
  const [style, type] = [property(panel, 'mapStyle'), property(panel, 'mapType')];
  const items = (chosen: Property<string>, options: ChoiceOptions<string>) => choiceItems(chosen, options);
  // A control that does not apply becomes an empty string at the end, so the others keep their
  // positions. lit draws nothing for an empty string, but would print `false` as text.
  return [
    menuTool('Map style', 'palette', items(style, mapStyles)),
    menuTool('Map type', type.value === 'globe' ? 'world' : 'map-pin', items(type, mapTypes)),
    toggleButton('Place names', property(panel, 'showLabels'), 'tag'),
    first && 'showLegend' in first && toggleButton('Legend', property(panel, 'showLegend'), 'list-details'),
    first && 'showListing' in first && toggleButton('List beside the map', property(panel, 'showListing'), 'layout-sidebar-right'),
  ].map((control) => control || '');
}
