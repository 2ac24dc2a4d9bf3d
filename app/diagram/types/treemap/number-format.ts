const formatPattern = /^(?:.?[<>=^])?([-+( ])?(\$)?0?\d*(,)?(?:\.(\d+))?(~)?([a-zA-Z%])?$/;

const defaultFormat = ',';
const mostDecimals = 20;
const defaultDecimals = 6;
const defaultDigits = 12;

/**
 * Writes a number as a format such as "$,.2f" says. The type is one of "f" fixed, "e" exponent, "d" whole, "%", or none:
 * the precision then counts digits.
 */
export function formatNumber(format: string, value: number): string {
  const used = format === '$0,0' ? '$,' : format;
  const parts = formatPattern.exec(used) ?? formatPattern.exec(defaultFormat) ?? [];
  const [, sign, currency = '', groups, precision, trims, type = ''] = parts;
  const digits = precision === undefined ? undefined : Math.min(mostDecimals, Number(precision));
  let text = digitsOf(Math.abs(value), type, digits);
  if (trims) text = text.replace(/(\.\d*?)0+(?!\d)/, '$1').replace(/\.(?!\d)/, '');
  if (groups && !text.includes('e')) {
    text = text.replace(/^\d+/, (whole) => whole.replace(/\B(?=(?:\d{3})+$)/g, ','));
  }
  return `${value < 0 ? '-' : sign === '+' ? '+' : ''}${currency}${text}`;
}

function digitsOf(value: number, type: string, precision: number | undefined): string {
  switch (type) {
    case 'f':
      return value.toFixed(precision ?? defaultDecimals);
    case '%':
      return `${(value * 100).toFixed(precision ?? defaultDecimals)}%`;
    case 'd':
      return String(Math.round(value));
    case 'e':
      return value.toExponential(precision ?? defaultDecimals);
    default:
      if (precision !== undefined) return String(Number(value.toPrecision(Math.max(1, precision))));
      // Only decimals are rounded away, never what stands before them.
      return String(
        value < 10 ** defaultDigits ? Number(value.toPrecision(defaultDigits)) : Math.round(value),
      );
  }
}
