import type { DateRange } from '../../services/analytics/filters';

/** The texts around the cards; the cards themselves are in English in both languages. */
export const DASHBOARD_TEXT = {
  en: {
    overview: 'Overview',
    vaultHealth: 'Vault Health',
    writing: 'Writing',
    folder: 'Folder:',
    tag: 'Tag:',
    period: 'Period:',
    all: 'All',
    refreshData: 'Refresh data',
    noDataAvailable: 'No data available. Select a vault first.',
    noNotes: 'There are no notes to count.',
  },
  zh: {
    overview: '概览',
    vaultHealth: '知识库健康度',
    writing: '写作',
    folder: '文件夹：',
    tag: '标签：',
    period: '时间：',
    all: '全部',
    refreshData: '刷新数据',
    noDataAvailable: '暂无数据。请先选择一个知识库。',
    noNotes: '没有可统计的笔记。',
  },
};

/** Why a chart is empty although there are notes. */
export const EMPTY_CHART = {
  en: {
    noTag: 'None of these notes has a tag.',
    noSharedTag: 'No tag is on two of these notes.',
    noFullFolder: 'No folder has three of these notes.',
  },
  zh: {
    noTag: '这些笔记都没有标签。',
    noSharedTag: '这些笔记中没有两篇使用同一标签。',
    noFullFolder: '没有文件夹包含三篇这样的笔记。',
  },
};
export type EmptyReason = keyof typeof EMPTY_CHART.en;

export const DATE_OPTIONS: { value: DateRange; label: string }[] = [
  { value: '7d', label: 'Last 7 days' },
  { value: '30d', label: 'Last 30 days' },
  { value: '90d', label: 'Last 90 days' },
  { value: '1y', label: 'Last year' },
  { value: 'all', label: 'All time' },
];
