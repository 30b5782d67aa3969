export interface Barcode {
  readonly format: "EAN13" | "UPC";
  readonly code: string;
}

/** Article numbers with ten digits are UPC-A codes without the first and the last digit. */
export function toBarcode(value: string): Barcode {
  if (value.length === 13) return { format: "EAN13", code: value };
  return { format: "UPC", code: value.length === 10 ? generateUPC(value) : value };
}

/** Adds a leading zero and the check digit to ten digits. */
function generateUPC(value: string): string {
  const digits = [...`0${value}`].map(Number);
  const total = digits.reduce((sum, digit, index) => sum + digit * (index % 2 === 0 ? 3 : 1), 0);
  return `0${value}${(10 - (total % 10)) % 10}`;
}
