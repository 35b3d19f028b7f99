/*
 * Derives the hand-drawn horizontal bar chart, with drawing left to `chartTwinOf`.
 */
import { QZ_HorizontalBarChart } from '../../charts/QZ_HorizontalBarChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchHorizontalBarChart extends chartTwinOf(QZ_HorizontalBarChart) {}
