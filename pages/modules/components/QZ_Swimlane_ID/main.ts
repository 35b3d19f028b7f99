/*
 * Creates the swimlane page and connects it when the module loads.
 */
import { SwimlanePage } from './SwimlanePage.ts';

new SwimlanePage().connect();
