/*
 * Declares nine kinds of chart under one group heading, each a call of kind with a name, a label,
 * further words and SVG path data. The paths are joined from the constants and ring once, when the
 * module loads, and satisfies checks the result against Family without widening its type.
 */
import { type Family, kind } from '../base/family.ts';

const axes = 'M24.5 10v35.5h48';
/**
 * Two half circles, because an SVG arc that ends where it begins draws nothing. For 48, 28, 17.5
 * the path starts at 30.5 28, runs 35 to the right and 35 back.
 */
const ring = (x: number, y: number, radius: number) =>
  `M${x - radius} ${y}a${radius} ${radius} 0 1 0 ${2 * radius} 0a${radius} ${radius} 0 1 0 ${-2 * radius} 0z`;
const dots = [
  [32, 38],
  [39, 30],
  [46, 35],
  [52, 24],
  [60, 27],
  [66, 16],
] as const;

export default {
  order: 41,
  groups: {
    'Grid and charts': [
      kind('QZ_PieChart2', 'Pie Chart', 'graph slices shares', `${ring(48, 28, 17.5)}M48 28l-11 13.5`, 'M48 28v-18a18 18 0 0 1 18 18z'),
      kind('QZ_HorizontalLineChart', 'Line Chart', 'graph trend', `${axes}M30 37l11-12l10 7l17-17`),
      kind('QZ_VerticalBarChart', 'Bar Chart', 'graph vertical columns', axes, 'M32 29h8v16h-8zM45 16h8v29h-8zM58 23h8v22h-8z'),
      kind('QZ_HorizontalBarChart', 'Horizontal Bar Chart', 'graph rows', axes, 'M25 14h28v6h-28zM25 24h42v6h-42zM25 34h20v6h-20z'),
      kind('QZ_AreaChart', 'Area Chart', 'graph trend filled', axes, 'M25 45v-9l14-13l12 7l20-16v31z'),
      kind('QZ_VerticalLineChart', 'Vertical Line Chart', 'graph profile', `${axes}M40 12l20 10l-16 9l22 9`),
      kind('QZ_RadarChart', 'Radar Chart', 'graph spider web', 'M48 9l20 14.5l-7.5 23h-25l-7.5-23z', 'M48 16l10 10l-2 15l-14-4l-8-11z'),
      kind('QZ_ScatterChart', 'Scatter Chart', 'graph plot points', axes, dots.map(([x, y]) => ring(x, y, 2)).join('')),
      kind('QZ_BubbleChart', 'Bubble Chart', 'graph plot circles', axes + ring(37, 33, 5.5) + ring(52, 37, 3), ring(59, 21, 8)),
    ],
  },
} satisfies Family;
