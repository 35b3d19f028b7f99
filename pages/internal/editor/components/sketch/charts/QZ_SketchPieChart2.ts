/*
 * Derives the hand-drawn pie chart; `chartTwinOf` redraws its shapes in ink.
 */
import { QZ_PieChart2 } from '../../charts/QZ_PieChart2.ts';
import { chartTwinOf } from './chart.ts';

export class QZ_SketchPieChart2 extends chartTwinOf(QZ_PieChart2) {}
