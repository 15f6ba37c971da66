import { isRecord } from '../../../../../../shared/values';

const PLAIN_TAG = String.raw`\/?(?:br|b|strong|i|em)\s*\/?>`;
const OTHER_TAG = new RegExp(`<(?!${PLAIN_TAG})[a-z/!?][^>]*>?`, 'gi');
const OTHER_SIGN = new RegExp(`<(?!${PLAIN_TAG})`, 'gi');

/**
 * Sanitizes the HTML in a chart option (XSS): the chart library writes tooltips and data tables as HTML. Line breaks
 * and bold type stay; everything with which a chart could reach outside its place is removed.
 */
export const withoutMarkup = (option: object): object => clean(option, false) as object;

function clean(value: unknown, isHtml: boolean): unknown {
  if (typeof value === 'string') {
    return isHtml ? value.replace(OTHER_TAG, '').replace(OTHER_SIGN, '&lt;') : value;
  }
  if (Array.isArray(value)) return value.map((entry) => clean(entry, isHtml));
  if (!isRecord(value)) return value;
  return Object.fromEntries(
    Object.entries(value).map(([key, entry]) => [
      key,
      clean(entry, isHtml || key === 'tooltip' || key === 'dataView'),
    ]),
  );
}
