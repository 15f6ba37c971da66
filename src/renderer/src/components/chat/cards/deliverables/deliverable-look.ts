import {
  ChartColumn,
  File,
  FileText,
  Globe,
  Image,
  type LucideIcon,
  Music,
  Table2,
  Video,
} from 'lucide-react';

interface DeliverableLook {
  icon: LucideIcon;
  /** Text colour class of the icon and the badge. */
  colour: string;
}

const LOOKS: ReadonlyMap<string, DeliverableLook> = new Map([
  ['document', { icon: FileText, colour: 'text-info' }],
  ['image', { icon: Image, colour: 'text-warning' }],
  ['chart', { icon: ChartColumn, colour: 'text-success' }],
  ['html', { icon: Globe, colour: 'text-purple' }],
  ['audio', { icon: Music, colour: 'text-pink' }],
  ['video', { icon: Video, colour: 'text-destructive' }],
  ['data', { icon: Table2, colour: 'text-indigo' }],
]);

export const getDeliverableLook = (type: string): DeliverableLook =>
  LOOKS.get(type) ?? { icon: File, colour: 'text-muted-foreground' };

/** File extension in a title, in upper case; empty when there is none. */
export const extensionBadge = (title: string): string =>
  title.includes('.') ? title.slice(title.lastIndexOf('.') + 1).toUpperCase() : '';
