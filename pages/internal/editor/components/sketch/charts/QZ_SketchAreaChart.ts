/*
 * Derives the hand-drawn area chart through `chartTwinOf`, with `title` listed as lacking.
 */
import { QZ_AreaChart } from '../../charts/QZ_AreaChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchAreaChart extends chartTwinOf(QZ_AreaChart, ['title']) {}
