/*
 * Lists the device and window frames as catalogue entries: a class name, a title, search words and
 * the path data of a small picture. Shapes that several pictures share are built once at the top
 * and joined as strings. The export gives the entries a common tag and puts them in one group.
 */
import { type Family, kind } from '../base/family.ts';
import { circlePath, line, roundedRectPath } from '../base/path-data.ts';

/**
 * Phone and tablet are both centred on x = 48: 35.5 + 25 / 2 and 29.5 + 37 / 2. Marks added to
 * them count on that.
 */
const phone = roundedRectPath(35.5, 4.5, 25, 47, 5);
const tablet = roundedRectPath(29.5, 4.5, 37, 47, 4);
const dots = [22, 27, 32].map((x) => circlePath(x, 13.5, 1.5)).join('');
/**
 * An open line without an area, so it shows in a picture only where paths are stroked.
 */
const titleBar = 'M16.5 18.5h63';

const devices = [
  kind(
    'QZ_BrowserFrame',
    'Browser',
    'frame web page site desktop',
    roundedRectPath(16.5, 8.5, 63, 39) + titleBar,
    dots + roundedRectPath(38, 12, 37, 3, 1.5),
  ),
  kind('QZ_iPhone14', 'iPhone 14', 'frame phone mobile device ios', phone, roundedRectPath(44, 8, 8, 3, 1.5) + line(43, 48, 10)),
  kind('QZ_iPhoneX', 'iPhone X', 'frame phone mobile device ios', phone, roundedRectPath(42, 4, 12, 4, 1.5) + line(43, 48, 10)),
  kind('QZ_iPhone7', 'iPhone 7', 'frame phone mobile device ios', `${phone}M35.5 10.5h25M35.5 44.5h25`, circlePath(48, 48, 1.7)),
  kind('QZ_Android14', 'Android 14', 'frame phone mobile device', phone, circlePath(48, 9, 1.5) + line(44, 48, 8)),
  kind(
    'QZ_Android7',
    'Android 7',
    'frame phone mobile device',
    `${phone}M35.5 9.5h25M35.5 45.5h25`,
    circlePath(42, 48.5, 1) + circlePath(48, 48.5, 1) + circlePath(54, 48.5, 1),
  ),
  kind('QZ_iPadPro', 'iPad Pro', 'frame tablet device', tablet, line(41, 48, 14)),
  kind('QZ_iPad4', 'iPad 4', 'frame tablet device', tablet + roundedRectPath(33.5, 9.5, 29, 35, 0), circlePath(48, 48, 1.7)),
  kind('QZ_Window', 'Window', 'frame desktop dialog application', roundedRectPath(16.5, 8.5, 63, 39) + titleBar, dots + line(41, 13.5, 14)),
  kind(
    'QZ_Windows10',
    'Windows 10',
    'frame window desktop dialog application',
    `${roundedRectPath(16.5, 8.5, 63, 39, 0)}${titleBar}M56 13.5h4M63.5 11.5h4v4h-4zM71.5 11.5l4 4m0-4l-4 4`,
    line(21, 13.5, 16),
  ),
];

/**
 * The tag is added to a copy of each entry, so `devices` itself stays as it was.
 */
export default {
  order: 37,
  groups: { 'Devices and windows': devices.map((item) => ({ ...item, tags: ['frames'] })) },
} satisfies Family;
