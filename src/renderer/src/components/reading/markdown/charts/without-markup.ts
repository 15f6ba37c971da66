import { isFunctionText } from '../../../../../../shared/chart-values';
import { isRecord } from '../../../../../../shared/values';

const PLAIN_TAG = String.raw`\/?(?:br|b|strong|i|em)\s*\/?>`;
const OTHER_TAG = new RegExp(`<(?!${PLAIN_TAG})[a-z/!?][^>]*>?`, 'gi');
const OTHER_SIGN = new RegExp(`<(?!${PLAIN_TAG})`, 'gi');
const LINE_BREAK = /<br\s*\/?>/gi;
const ANY_TAG = /<[a-z/!?][^>]*>?/gi;

type Place = 'canvas' | 'tooltip' | 'data view';

/**
 * Sanitizes the HTML in a chart option (XSS). The chart library writes data tables as HTML, where line breaks and bold
 * type stay. Tooltips would be HTML as well, and could cover the whole window with styles of their own (clickjacking),
 * so they are drawn inside the chart's canvas.
 */
export const withoutMarkup = (option: object): object => clean(option, 'canvas') as object;

function clean(value: unknown, place: Place): unknown {
  if (typeof value === 'string') return cleanText(value, place);
  if (Array.isArray(value)) return value.map((entry) => clean(entry, place));
  if (!isRecord(value)) return value;
  // A function in JSON is only text, which would stand in the chart itself.
  const entries = Object.entries(value).filter(([key, entry]) => !isFunctionText(key, entry));
  return Object.fromEntries(
    entries.map(([key, entry]) => {
      if (key === 'tooltip') return [key, drawnInCanvas(clean(entry, 'tooltip'))];
      // The library writes these colours into a style attribute, where a semicolon would begin another style.
      if (place === 'data view' && /color$/i.test(key)) return [key, String(entry).split(';')[0]];
      return [key, clean(entry, key === 'dataView' ? 'data view' : place)];
    }),
  );
}

function cleanText(text: string, place: Place): string {
  if (place === 'tooltip') return text.replace(LINE_BREAK, '\n').replace(ANY_TAG, '');
  return place === 'data view' ? text.replace(OTHER_TAG, '').replace(OTHER_SIGN, '&lt;') : text;
}

function drawnInCanvas(tooltip: unknown): unknown {
  if (Array.isArray(tooltip)) return tooltip.map(drawnInCanvas);
  return isRecord(tooltip) ? { ...tooltip, renderMode: 'richText' } : tooltip;
}
