/*
 * Types the page's end of the channels, so that a channel's name fixes the payload its sender
 * gives and its listener receives.
 */
import type { HostChannels, PageChannels } from '../../../contracts/channels';

export interface ChannelEvent {
  readonly channel: string;
}

export type ChannelListener<Channel extends keyof HostChannels> = (
  event: ChannelEvent,
  payload: HostChannels[Channel],
) => void;

/** The page's end of the named channels. */
export interface HostChannel {
  /**
   * The payload can be left out only where the channel's type admits undefined; elsewhere the
   * tuple makes it required.
   */
  send<Channel extends keyof PageChannels>(
    channel: Channel,
    ...payload: undefined extends PageChannels[Channel] ? [payload?: PageChannels[Channel]] : [PageChannels[Channel]]
  ): void;
  on<Channel extends keyof HostChannels>(channel: Channel, listener: ChannelListener<Channel>): void;
  once<Channel extends keyof HostChannels>(channel: Channel, listener: ChannelListener<Channel>): void;
  off<Channel extends keyof HostChannels>(channel: Channel, listener: ChannelListener<Channel>): void;
}
