/** Begins a text of the clipboard that holds a screen as `PaintObject`s, for the wireframing editor. */
export const PAINT_TAG = 'quazel-wireframe-screen:';

/** One measured element of a page, as captures, agents and exports write it. The list has them in the order in which they are painted. */
export interface PaintObject {
  readonly container: PaintedElement;
  readonly isChartComponent?: boolean;
  /** The type in lower case, such as "pie". */
  readonly chartType?: string;
  readonly originalChartType?: string;
  /** The text of a chart component, ready made. */
  readonly chartCSV?: string;
  readonly chartData?: ChartData;
  readonly chartConfig?: { readonly data?: ChartData };
  /** The address of its picture. */
  readonly src?: string;
  readonly originalSrc?: string;
  /** The markup of a drawing that the page holds itself. */
  readonly svg?: string;
}

interface ChartData {
  readonly labels?: readonly string[];
  readonly datasets?: readonly { readonly label?: string; readonly data?: readonly number[] }[];
}

export interface PaintedElement {
  /** The tag name, or the kind of a control: "checkbox", "radio", "text", "select". */
  readonly type: string;
  readonly bounds: PaintedBox;
  readonly styles: PaintedStyles;
  readonly textNodes?: readonly {
    readonly text: string;
    readonly textBounds: readonly { readonly text: string; readonly bounds: PaintedBox }[];
  }[];
  /** The value of a control. */
  readonly value?: string;
  readonly isChecked?: boolean;
  readonly options?: readonly string[];
  /** What an icon shows. */
  readonly icon?: string;
  /** What a picture shows, and its own size. */
  readonly alt?: string;
  readonly naturalSize?: { readonly width: number; readonly height: number };
  readonly canvas?: unknown;
  readonly pageBackgroundColor?: string | number;
  /** How wide the page itself was, with the margins around its content. */
  readonly pageWidth?: number;
}

export interface PaintedBox {
  readonly left: number;
  readonly top: number;
  readonly width: number;
  readonly height: number;
}

interface Length {
  readonly number: number;
}

type Side = 'Top' | 'Right' | 'Bottom' | 'Left';
type Corner = 'TopLeft' | 'TopRight' | 'BottomRight' | 'BottomLeft';

/** A colour is a number with red in its highest byte and the opacity in its lowest; 0 is none. */
export type PaintedStyles = {
  readonly backgroundColor?: number;
  readonly color?: number;
  readonly fontFamily?: readonly string[];
  readonly fontSize?: Length;
  readonly lineHeight?: Length;
  readonly fontWeight?: number;
  readonly fontStyle?: string;
  /** 0 for the left, 1 for the middle, 2 for the right. */
  readonly textAlign?: number;
  readonly opacity?: number;
  readonly paddingLeft?: Length;
  readonly paddingRight?: Length;
  readonly letterSpacing?: Length;
  readonly textDecoration?: string;
  /** "ltr" or "rtl". */
  readonly direction?: string;
  readonly boxShadow?: readonly {
    readonly offsetX: Length;
    readonly offsetY: Length;
    readonly blur: Length;
    readonly spread: Length;
    readonly color: number;
  }[];
  /** 3 where the background paints the text. */
  readonly backgroundClip?: number;
  readonly backgroundImage?: readonly {
    readonly url?: string;
    /** The type of a gradient: 1 for a linear one, 2 for a radial one. */
    readonly type?: number;
    /** In degrees, 180 from the top to the foot. */
    readonly angle?: number;
    readonly stops?: readonly { readonly color: number }[];
  }[];
} & { readonly [Key in `border${Side}Width` | `border${Side}Color`]?: number } & { readonly [Key in `border${Corner}Radius`]?: Length };
