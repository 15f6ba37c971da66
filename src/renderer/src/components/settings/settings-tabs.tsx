import {
  Bot,
  Brain,
  Clock,
  Cloud,
  Database,
  Globe,
  Heart,
  Image,
  Palette,
  Settings,
  Sparkles,
  Target,
  Volume2,
} from 'lucide-react';

/** The tabs in the order of the column; `labelKey` is a key of `SETTINGS_TEXT`. */
export const SETTINGS_TABS = [
  { id: 'general', labelKey: 'tabGeneral', icon: <Settings /> },
  { id: 'appearance', labelKey: 'tabAppearance', icon: <Palette /> },
  { id: 'providers', labelKey: 'tabProviders', icon: <Cloud /> },
  { id: 'models', labelKey: 'tabModels', icon: <Bot /> },
  { id: 'database', labelKey: 'tabDatabase', icon: <Database /> },
  { id: 'skills', labelKey: 'tabSkills', icon: <Sparkles /> },
  { id: 'tts', labelKey: 'tabTts', icon: <Volume2 /> },
  { id: 'image', labelKey: 'tabImage', icon: <Image /> },
  { id: 'search', labelKey: 'tabSearch', icon: <Globe /> },
  { id: 'schedule', labelKey: 'tabSchedule', icon: <Clock /> },
  { id: 'companion', labelKey: 'tabCompanion', icon: <Heart /> },
  { id: 'goal', labelKey: 'tabGoal', icon: <Target /> },
  { id: 'vector-memory', labelKey: 'tabVectorMemory', icon: <Brain /> },
] as const;

export type SettingsTabId = (typeof SETTINGS_TABS)[number]['id'];
