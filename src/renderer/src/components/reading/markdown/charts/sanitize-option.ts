import { isFunctionText } from '../../../../../../shared/chart-values';
import { isRecord } from '../../../../../../shared/values';

const PLAIN_TAG = String.raw`\/?(?:br|b|strong|i|em)\s*\/?>`;
const OTHER_TAG = new RegExp(`<(?!${PLAIN_TAG})[a-z/!?][^>]*>?`, 'gi');
const OTHER_SIGN = new RegExp(`<(?!${PLAIN_TAG})`, 'gi');
const LINE_BREAK = /<br\s*\/?>/gi;
const ANY_TAG = /<[a-z/!?][^>]*>?/gi;

type Place = 'canvas' | 'tooltip' | 'data view';
const PLACES = new Map<string, Place>([
  ['tooltip', 'tooltip'],
  ['dataView', 'data view'],
]);

/** What these parts of an option get, whatever stands in it. */
const SETTINGS = new Map<string, object>([
  // Tooltips would be HTML, and could cover the whole window with styles of their own (clickjacking).
  ['tooltip', { renderMode: 'richText' }],
  // An endless animation takes a quarter of a processor for as long as the chart is on screen.
  ['timeline', { autoPlay: false }], // it plays when somebody starts it
  ['effect', { loop: false }],
  ['keyframeAnimation', { loop: false }],
]);
const WAVES_UNDER_POINTER = { showEffectOn: 'emphasis' };

/**
 * Sanitizes a chart option: no HTML (XSS), which the chart library writes into data tables, where line breaks and bold type
 * stay; no functions; and no endless animations.
 */
export const sanitizeOption = (option: object): object => clean(option, 'canvas') as object;

function clean(value: unknown, place: Place): unknown {
  if (typeof value === 'string') return cleanText(value, place);
  if (Array.isArray(value)) return value.map((entry) => clean(entry, place));
  if (!isRecord(value)) return value;
  // A function in JSON is only text, which would stand in the chart itself.
  const entries = Object.entries(value).filter(([key, entry]) => !isFunctionText(key, entry));
  const cleaned = entries.map(([key, entry]) => {
    // The library writes these colours into a style attribute, where a semicolon would begin another style.
    if (place === 'data view' && /color$/i.test(key)) return [key, String(entry).split(';')[0]];
    return [key, withSettings(clean(entry, PLACES.get(key) ?? place), SETTINGS.get(key))];
  });
  return { ...Object.fromEntries(cleaned), ...(value.type === 'effectScatter' && WAVES_UNDER_POINTER) };
}

function cleanText(text: string, place: Place): string {
  if (place === 'tooltip') return text.replace(LINE_BREAK, '\n').replace(ANY_TAG, '');
  return place === 'data view' ? text.replace(OTHER_TAG, '').replace(OTHER_SIGN, '&lt;') : text;
}

function withSettings(part: unknown, settings?: object): unknown {
  if (settings && Array.isArray(part)) return part.map((one) => withSettings(one, settings));
  return settings && isRecord(part) ? { ...part, ...settings } : part;
}
