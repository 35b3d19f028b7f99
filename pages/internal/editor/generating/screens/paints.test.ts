/*
 * Checks the colour helpers: conversion to hexadecimal digits, the choice of the ground beneath a
 * box, and an icon colour that shows on it. The squares share one corner, so only their size
 * decides which lies on which.
 */
import { expect, test } from 'vitest';
import { groundsOf, intToHexColor, RGBToHex, readableIconColor, surfaceUnder } from './paints.ts';

const painted = (width: number, backgroundColor: number) =>
  ({ container: { type: 'div', bounds: { left: 0, top: 0, width, height: width }, styles: { backgroundColor } } }) as never;

test.each([
  [intToHexColor, 0x0a0b0cff, '#0a0b0c'],
  [intToHexColor, 0x0000ffff, '#0000ff'],
  [intToHexColor, 0xff000080, '#ff000080'],
  [RGBToHex, 'rgba(255, 0, 0, 0.5)', '#FF000080'],
  [RGBToHex, 'rgba(255, 0, 0, 0)', '#FFFFFF'],
  [RGBToHex, 'rgb(1,2,3)', '#FFFFFF'],
  [RGBToHex, '#abc', '#abc'],
] as [(color: never) => string, unknown, string][])('%o of %s', (convert, color, expected) => {
  expect(convert(color as never)).toBe(expected);
});

test('what is nearly transparent is no ground, and nothing lies on itself', () => {
  // The alpha 0xc7 is 199, just under the 200 that a ground needs, so the square of 50 drops out.
  const grounds = groundsOf([painted(100, 0x112233ff), painted(50, 0x445566c7), painted(20, 0x778899ff)]);
  expect(grounds.map(({ color }) => color)).toEqual(['#778899', '#112233']);
  // A ground must be larger than the box: 20 on 20 is passed over for 100, and 100 finds only the
  // page.
  const on = (size: number) => surfaceUnder({ left: 0, top: 0, width: size, height: size }, grounds, '#ffffff');
  expect([on(10), on(20), on(100)]).toEqual(['#778899', '#112233', '#ffffff']);
  expect([readableIconColor('#777777', '#808080'), readableIconColor('#000000', '#808080')]).toEqual(['#000000', '#000000']);
});
