/**
 * Builds a simulation as plain data, with most formulas written out from these rows. Each id names
 * a state, the customers, and begins the names of three derived values: de_open, de_part and
 * de_sales. The order of the rows is the order of opening: with a gap of 2, Italy at index 3 opens
 * at t = 6. The first row is open from t = 0, so the division by open or size has something to
 * divide by. At the start Germany has all the money and wins 600000 * 1 * 1 / 40 = 15000
 * customers.
 */
const countries = [
  { id: 'de', name: 'Germany', city: 'Berlin', lat: 52.52, lng: 13.4, market: 310000, pull: 1 },
  { id: 'fr', name: 'France', city: 'Paris', lat: 48.86, lng: 2.35, market: 250000, pull: 0.9 },
  { id: 'es', name: 'Spain', city: 'Madrid', lat: 40.42, lng: -3.7, market: 180000, pull: 1.15 },
  { id: 'it', name: 'Italy', city: 'Rome', lat: 41.9, lng: 12.5, market: 200000, pull: 0.8 },
  { id: 'pl', name: 'Poland', city: 'Warsaw', lat: 52.23, lng: 21.01, market: 140000, pull: 1.4 },
] as const;

/**
 * These go into formulas as they are, so each must be a valid name there and differ from the other
 * names, such as ads, gap or open. They serve as series of customers in the charts, and joined
 * with "_open" they add up to the number of open countries.
 */
const ids = countries.map(({ id }) => id);
/**
 * Must match the derived values with the same ending further down. Their sum is the total of
 * sales, and the bar and radar charts show them one by one. With 15000 customers in Germany alone
 * and a price of 48, sales are 720000, costs are 446400 + 600000 + 90000 = 1136400, and the
 * quarter loses 416400.
 */
const sales = ids.map((id) => `${id}_sales`);

/** A shop that opens one country after another, over five years. */
export const countriesModel = {
  title: 'Opening in five countries',
  description: 'One country opens after another, and all share the money for advertising. Play the quarters to see them grow.',
  parameters: [
    { id: 'ads', label: 'Advertising a quarter', value: 600000, min: 100000, max: 2000000, step: 50000, format: '€' },
    { id: 'price', label: 'Sales to each customer', value: 48, min: 10, max: 150, step: 1, format: '€', control: 'slider' },
    { id: 'loyal', label: 'Come back next quarter', value: 0.88, min: 0.5, max: 0.98, step: 0.01, format: 'percent', control: 'knob' },
    { id: 'gap', label: 'Quarters between openings', value: 2, min: 0, max: 4, step: 1, format: 'integer', control: 'stepper' },
    {
      id: 'focus',
      label: 'Money goes',
      value: 0,
      control: 'segmented',
      options: [
        { value: 0, label: 'Evenly' },
        { value: 1, label: 'To large markets' },
      ],
    },
  ],
  state: [
    ...countries.map(({ id, name }) => ({ id, label: name, init: 0, format: 'integer' })),
    { id: 'balance', label: 'Earned so far', init: -400000, format: '€' },
  ],
  rules: [
    // New customers get dearer the more of a market is won.
    ...countries.map(({ id, market, pull }) => ({
      target: id,
      expr: `${id} * loyal + ${id}_open * ads * ${id}_part * ${pull} / 40 * (1 - ${id} / ${market})`,
    })),
    { target: 'balance', expr: 'balance + profit' },
  ],
  derived: [
    ...countries.map(({ id, name }, index) => ({ id: `${id}_open`, label: `Open in ${name}`, expr: `t >= ${index} * gap` })),
    { id: 'open', label: 'Open countries', expr: ids.map((id) => `${id}_open`).join(' + '), format: 'integer' },
    { id: 'size', label: 'Open markets', format: 'integer', expr: countries.map(({ id, market }) => `${id}_open * ${market}`).join(' + ') },
    ...countries.map(({ id, name, market }) => ({
      id: `${id}_part`,
      label: `Money for ${name}`,
      format: 'percent',
      expr: `focus ? ${market} / size : 1 / open`,
    })),
    ...countries.map(({ id, name }) => ({ id: `${id}_sales`, label: name, expr: `${id} * price`, format: '€' })),
    { id: 'sales', label: 'Sales', expr: sales.join(' + '), format: '€' },
    { id: 'costs', label: 'Costs', expr: 'sales * 0.62 + ads + open * 90000', format: '€' },
    { id: 'profit', label: 'Profit', expr: 'sales - costs', format: '€' },
  ],
  time: { steps: 20, unit: 'quarter' },
  layout: { columns: 6, controls: 'bottom' },
  views: [
    { type: 'metric', title: 'Sales a quarter', value: 'sales', span: 2 },
    { type: 'metric', title: 'Profit a quarter', value: 'profit', span: 2 },
    { type: 'metric', title: 'Earned so far', value: 'balance', span: 2 },
    {
      type: 'mapregions',
      title: 'Sales by country',
      level: 'country',
      ramp: 'Greens',
      span: 3,
      regions: countries.map(({ id, name }) => ({ region: name, value: `${id}_sales` })),
    },
    {
      type: 'mappoints',
      title: 'Customers around each shop',
      ramp: 'Blues',
      span: 3,
      points: countries.map(({ id, city, lat, lng }) => ({ lat, lng, label: city, value: id })),
    },
    { type: 'line', title: 'Customers', series: ids, span: 3 },
    { type: 'bar', title: 'Sales and costs', series: [...sales, { id: 'costs', as: 'line' }], stacked: true, span: 3 },
    { type: 'radar', title: 'Where the sales come from', series: sales, span: 2 },
    { type: 'compare', title: 'Customers, beside the pinned plan', series: ids, span: 2 },
    { type: 'pie', title: 'Share of the customers', series: ids, span: 2 },
  ],
};
