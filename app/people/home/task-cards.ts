import type { I18nService } from '../../platform/texts';
import type { NavCard } from '../../widgets/navigation-cards';
import type { PartyKind } from '../party-kinds';

/** The card of a task, which opens a page of the area or runs a method. All but adding is the owner's. */
export function taskCard(i18n: I18nService, kind: PartyKind, task: string, target: string | (() => void)): NavCard {
  const [title, name] = ['title', 'name'].map(part => i18n.text(`database.${kind.name}.nothing.${task}_${part}`));
  const way = typeof target === 'string' ? { url: `${kind.address}/${target}` } : { method: target };
  return { title, name, ...way, leaderAndMainBranch: target !== 'create' };
}
