/*
 * Derives the hand-drawn vertical bar chart, with drawing left to `chartTwinOf`.
 */
import { QZ_VerticalBarChart } from '../../charts/QZ_VerticalBarChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchVerticalBarChart extends chartTwinOf(QZ_VerticalBarChart) {}
