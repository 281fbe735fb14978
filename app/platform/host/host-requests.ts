import type { HostChannels, HostToPage, PageChannels } from '../../../contracts/channels';
import type { HostChannel } from './host-channel';

type Answered = 'app-printer' | 'app-port' | 'app-cash-drawer';

/**
 * Questions to the host that are answered on a named channel. Answers carry no id, so each channel has one
 * question at a time; the next waits for its turn. An answer that belongs to another question is passed over.
 */
export class HostRequests {
  private readonly turns = new Map<Answered, Promise<unknown>>();

  constructor(private readonly channel: HostChannel) {}

  ask<Channel extends Answered, Question extends keyof PageChannels, Action extends HostToPage[Channel]['action']>(
    reply: Channel,
    actions: readonly Action[],
    question: Question,
    payload: PageChannels[Question],
    timeLimit: number,
  ): Promise<Extract<HostToPage[Channel], { action: Action }>> {
    const turn = (this.turns.get(reply) ?? Promise.resolve()).then(() =>
      this.askNow(reply, actions, question, payload, timeLimit),
    );
    this.turns.set(
      reply,
      turn.catch(() => undefined),
    );
    return turn;
  }

  private askNow<Channel extends Answered, Question extends keyof PageChannels, Action>(
    reply: Channel,
    actions: readonly Action[],
    question: Question,
    payload: PageChannels[Question],
    timeLimit: number,
  ): Promise<Extract<HostToPage[Channel], { action: Action }>> {
    return new Promise((resolve, reject) => {
      const listener = (_: unknown, answer: HostChannels[Channel]) => {
        if (!actions.includes((answer as { action: Action }).action)) return;
        settle();
        resolve(answer as unknown as Extract<HostToPage[Channel], { action: Action }>);
      };
      const timer = setTimeout(() => {
        settle();
        reject(new Error(`The host has not answered ${String(question)}.`));
      }, timeLimit);
      const settle = () => {
        clearTimeout(timer);
        this.channel.off(reply, listener);
      };
      this.channel.on(reply, listener);
      (this.channel.send as (channel: Question, payload: unknown) => void)(question, payload);
    });
  }
}
