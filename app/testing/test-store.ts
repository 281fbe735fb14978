/*
 * Opens a test shop and puts the app's own store on top of it. A subscription copies each state
 * the store emits into a local variable, which `state()` reads without waiting, while `ask` pairs
 * a dispatched request with the first later action of the awaited type. Closing ends the
 * subscription before the shop.
 */
import { ErrorHandler, type Provider } from '@angular/core';
import { Actions } from '@ngrx/effects';
import { Store, type Action } from '@ngrx/store';
import { filter, firstValueFrom, timeout } from 'rxjs';
import { provideAppStore, type AppState } from '../store';
import { openTestShop, type ShopOptions, type TestShop } from './test-shop';

export interface TestStore {
  shop: TestShop;
  store: Store<AppState>;
  state(): AppState;
  /** Sends a request and waits for its answer. */
  ask<Answer extends Action>(request: Action, answer: ActionOf<Answer>): Promise<Answer>;
  close(): Promise<void>;
}

type ActionOf<Answer extends Action> = { type: string } & ((...fields: never[]) => Answer);

/** The pages' store over a real shop. */
export async function openTestStore({ providers = [], ...options }: ShopOptions = {}): Promise<TestStore> {
  const own = [{ provide: ErrorHandler, useValue: new ErrorHandler() }, provideAppStore() as unknown as Provider];
  // The caller's providers stand last: of two for the same token, Angular takes the later.
  const shop = await openTestShop({ ...options, providers: [...own, ...providers] });
  const store = shop.get<Store<AppState>>(Store);
  const actions = shop.get<Actions>(Actions);
  let state!: AppState;
  const subscription = store.subscribe(now => (state = now));
  return {
    shop,
    store,
    state: () => state,
    async ask<Answer extends Action>(request: Action, answer: ActionOf<Answer>) {
      const isAnswer = (action: Action): action is Answer => action.type === answer.type;
      // Listens before dispatching, as an answer given synchronously would otherwise be missed.
      // Without an answer the promise rejects after ten seconds.
      const answered = firstValueFrom(actions.pipe(filter(isAnswer), timeout(10_000)));
      store.dispatch(request);
      return answered;
    },
    async close() {
      subscription.unsubscribe();
      await shop.close();
    },
  };
}
