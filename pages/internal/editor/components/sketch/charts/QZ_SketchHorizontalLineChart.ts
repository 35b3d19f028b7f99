/*
 * Derives the hand-drawn horizontal line chart, with drawing left to `chartTwinOf`.
 */
import { QZ_HorizontalLineChart } from '../../charts/QZ_HorizontalLineChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchHorizontalLineChart extends chartTwinOf(QZ_HorizontalLineChart) {}
