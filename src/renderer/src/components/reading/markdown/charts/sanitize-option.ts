import { isFunctionText } from '../../../../../../shared/chart-values';
import { isRecord } from '../../../../../../shared/values';

const LINE_BREAK = /<br\s*\/?>/gi;
const ANY_TAG = /<[a-z/!?][^>]*>?/gi;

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
/** Texts without a ground of their own. Their color was chosen for another page, e.g. white for a dark one. */
const TEXT = /(?:label|textStyle|axisName|title|detail)$/i;

/**
 * Sanitizes a chart option: no HTML (XSS), which the chart library would write into tooltips and into its table of data; no
 * functions, which in JSON are only text; no animations of its own, which may be endless; and no colors of texts that may not
 * be seen on their ground.
 */
export const sanitizeOption = (option: object): object => clean(option, '', false) as object;

function clean(value: unknown, name: string, isTooltip: boolean): unknown {
  if (typeof value === 'string')
    return isTooltip ? value.replace(LINE_BREAK, '\n').replace(ANY_TAG, '') : value;
  if (Array.isArray(value)) return value.map((entry) => clean(entry, name, isTooltip));
  if (!isRecord(value)) return value;
  const isPlainText = TEXT.test(name) && !isTooltip && !value.backgroundColor;
  const entries = Object.entries(value).filter(
    ([key, entry]) =>
      key !== 'dataView' &&
      !key.startsWith('animation') &&
      !isFunctionText(key, entry) &&
      !(key === 'color' && isPlainText),
  );
  const cleaned = entries.map(([key, entry]) => [
    key,
    withSettings(clean(entry, key, isTooltip || key === 'tooltip'), SETTINGS.get(key)),
  ]);
  return { ...Object.fromEntries(cleaned), ...(value.type === 'effectScatter' && WAVES_UNDER_POINTER) };
}

function withSettings(part: unknown, settings?: object): unknown {
  if (settings && Array.isArray(part)) return part.map((one) => withSettings(one, settings));
  return settings && isRecord(part) ? { ...part, ...settings } : part;
}
