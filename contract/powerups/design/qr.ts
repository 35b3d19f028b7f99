import encodeQR from 'qr';

/** The modules of a QR code, row by row: "1" is dark. */
export interface QRMatrix {
  m: string;
  n: number;
  mfor: string;
}

/** Encodes a text as a QR code. Undefined for one that is empty or too long. */
export function encodeQr(data: string): QRMatrix | undefined {
  if (!data) return undefined;
  try {
    const rows = encodeQR(data, 'raw', { ecc: 'medium', border: 1 })
      .slice(1, -1)
      .map((row) => row.slice(1, -1));
    return { m: rows.flat().map(Number).join(''), n: rows.length, mfor: data };
  } catch {
    return undefined;
  }
}
