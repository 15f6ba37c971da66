/*
 * Loads the configs and statuses of the chat bots and hands each platform's share to a card. Both
 * are held here, and the cards report changes back through callbacks. Status events from the
 * bridge replace the statuses and cause the configs to be read again, so the view also follows
 * changes made elsewhere. Until the configs are there, a loading line stands in for the cards.
 */
import { ChevronRight, Info } from 'lucide-react';
import { Collapsible } from 'radix-ui';
import { useEffect, useState } from 'react';
import { toast } from 'sonner';

import type { ChannelConfigMap, ChannelStatus } from '../../../shared/types/im-channels';
import { CHANNEL_TEXT } from '../components/channels/channel-texts';
import { ChannelCard } from '../components/channels/ChannelCard';
import { type Platform, PRIMARY_PLATFORMS, SECONDARY_PLATFORMS } from '../components/channels/platforms';
import { Spinner } from '../components/ui/EmptyState';
import { ViewHeading } from '../components/ui/ViewHeading';
import { getLanguage, useText } from '../lib/language';
import { createLogger } from '../lib/logger';

const logger = createLogger('ChannelsView');

/** The bots through which the agent answers in chat apps. */
export function ChannelsView() {
  const text = useText(CHANNEL_TEXT);
  const [configs, setConfigs] = useState<ChannelConfigMap>();
  const [statuses, setStatuses] = useState<ChannelStatus[]>([]);

  useEffect(() => {
    // Cleared on unmount, so that answers arriving later change no state.
    let isOpen = true;
    let hasNews = false;
    const load = async () => {
      try {
        const [stored, running] = await Promise.all([
          window.api.channelsListConfig(),
          window.api.channelsGetStatus(),
        ]);
        if (!isOpen) return;
        // An event that came in during the load is newer than this answer, which must not
        // overwrite it.
        if (!hasNews) setStatuses(running ?? []);
        setConfigs(stored ?? {});
      } catch (error) {
        if (!isOpen) return;
        logger.error('load failed:', error);
        toast.error(CHANNEL_TEXT[getLanguage()].loadFailed);
        // Leaves the loading state after a failure: the cards appear as if nothing were
        // configured.
        setConfigs({});
      }
    };
    // Not awaited, so the subscription below is made in the same run, before an answer can arrive.
    void load();
    const unsubscribe = window.api.onChannelsStatusChanged((changed) => {
      hasNews = true;
      // The event brings the whole list of statuses, so it replaces the old one instead of being
      // merged.
      setStatuses(changed ?? []);
      // Start and stop, also those of another window, set the stored switch.
      window.api.channelsListConfig().then(
        (stored) => isOpen && setConfigs(stored ?? {}),
        (error: unknown) => logger.error('load failed:', error),
      );
    });
    // `isOpen` alone would silence late answers but leave the listener registered after unmount.
    return () => {
      isOpen = false;
      unsubscribe();
    };
  }, []);

  if (!configs) {
    return (
      <p className="flex h-full items-center justify-center gap-2 text-sm text-muted-foreground">
        <Spinner />
        {text.loading}
      </p>
    );
  }

  // `onConfigs` takes the map of all platforms, whereas `onStatus` takes a single status: the old
  // entry of that platform is removed before the new one is added, so there is one per platform. A
  // platform without a config or status gets undefined.
  const cardOf = (platform: Platform) => (
    <ChannelCard
      key={platform.platform}
      platform={platform}
      config={configs[platform.platform]}
      status={statuses.find((status) => status.platform === platform.platform)}
      onConfigs={setConfigs}
      onStatus={(status) =>
        setStatuses((current) => [...current.filter((other) => other.platform !== status.platform), status])
      }
    />
  );

  return (
    <div className="h-full overflow-y-auto [scrollbar-gutter:stable]">
      <div className="mx-auto flex max-w-3xl flex-col gap-4 p-6 pb-20 max-sm:px-3">
        <ViewHeading title={text.title} description={text.desc} />
        <p className="flex items-start gap-2.5 rounded-lg border border-warning/30 bg-warning/5 px-4 py-3 text-xs">
          <Info className="mt-px size-3.5 shrink-0 text-warning" aria-hidden />
          {text.bannerTop}
        </p>
        {PRIMARY_PLATFORMS.map(cardOf)}
        <Collapsible.Root className="group/more">
          <Collapsible.Trigger className="flex items-center gap-1.5 rounded-sm py-1 text-sm font-medium text-muted-foreground select-none">
            <ChevronRight
              className="size-4 transition-transform duration-base group-data-[state=open]/more:rotate-90"
              aria-hidden
            />
            {text.morePlatforms} ({SECONDARY_PLATFORMS.length})
          </Collapsible.Trigger>
          {/* Always mounted, so that collapsing it keeps what was typed. */}
          <Collapsible.Content
            forceMount
            className="mt-3 flex flex-col gap-4 text-muted-foreground focus-within:text-foreground hover:text-foreground data-[state=closed]:hidden"
          >
            {SECONDARY_PLATFORMS.map(cardOf)}
          </Collapsible.Content>
        </Collapsible.Root>
      </div>
    </div>
  );
}
