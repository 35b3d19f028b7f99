import { selectedItem, withProperties } from '../../base/kind.ts';
import { sized } from '../../forms/field.ts';
import { Trail, TrailSettings } from './Trail.ts';

/** The way to the page on show. */
export class QZ_Breadcrumb extends withProperties(Trail, { text: 'Home, Shop, Shoes' }, selectedItem(2), sized(240, 24)) {}

export class QZ_BreadcrumbSettings extends TrailSettings {}
