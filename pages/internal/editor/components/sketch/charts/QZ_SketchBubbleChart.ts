/*
 * Derives the hand-drawn bubble chart; `chartTwinOf` supplies all the drawing.
 */
import { QZ_BubbleChart } from '../../charts/QZ_BubbleChart.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchBubbleChart extends chartTwinOf(QZ_BubbleChart) {}
