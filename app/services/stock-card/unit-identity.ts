/** The unit of a record, told by itself or by a unit inside it. */
export interface UnitHolder {
  unit?: { _id?: string | null; name?: string | null; contains?: number | null } | null;
  unitId?: string | null;
  unitName?: string | null;
  contains?: number | null;
}

export interface UnitName {
  unitId?: string;
  unitName?: string;
  contains?: number;
}

/** Older records know a unit by its name alone, newer ones by its id too: both are one unit. */
export class UnitIdentity {
  static normalizeUnitName(name: unknown): string {
    return typeof name === 'string' ? name.trim().toLowerCase() : '';
  }

  static getUnitIdentity({ unit, unitId, unitName, contains }: UnitHolder): UnitName {
    return {
      unitId: unit?._id || unitId || undefined,
      unitName: unit?.name || unitName || undefined,
      contains: unit?.contains || contains || undefined,
    };
  }

  /** Of several records of one unit the one that tells most. */
  static getBestUnitIdentity(records: readonly UnitHolder[]): UnitName {
    const names = records.map(record => this.getUnitIdentity(record));
    return names.find(({ unitId }) => unitId) ?? names.find(({ unitName }) => unitName) ?? {};
  }

  static isSameUnit(one: UnitHolder, other: UnitHolder): boolean {
    const [a, b] = [this.getUnitIdentity(one), this.getUnitIdentity(other)];
    if (a.unitId && a.unitId === b.unitId) return true;
    const name = this.normalizeUnitName(a.unitName);
    return name !== '' && name === this.normalizeUnitName(b.unitName);
  }

  static getUnitKey(record: UnitHolder): string {
    const { unitId, unitName } = this.getUnitIdentity(record);
    return `${unitId ?? 'no-id'}__${this.normalizeUnitName(unitName) || 'unknown'}`;
  }

  /** Records without any unit belong to no group. */
  static groupByUnit<Entry extends UnitHolder>(records: readonly Entry[]): Record<string, Entry[]> {
    const groups = new Map<string, Entry[]>();
    for (const record of records) {
      const { unitId, unitName } = this.getUnitIdentity(record);
      if (!unitId && !unitName) continue;
      const key = this.getUnitKey(record);
      groups.set(key, [...(groups.get(key) ?? []), record]);
    }
    return Object.fromEntries(groups);
  }

  /** Joins the groups that turn out to be of one unit. */
  static mergeGroups<Entry extends UnitHolder>(groups: Record<string, Entry[]>): Record<string, Entry[]> {
    const merged = new Map<string, Entry[]>();
    const left = new Map(Object.entries(groups));
    for (const [key, records] of left) {
      const unit = this.getBestUnitIdentity(records);
      const joined = [...records];
      for (const [otherKey, others] of left) {
        if (otherKey === key || !this.isSameUnit(unit, this.getBestUnitIdentity(others))) continue;
        joined.push(...others);
        left.delete(otherKey);
      }
      left.delete(key);
      merged.set(unit.unitId ?? (this.normalizeUnitName(unit.unitName) || key), joined);
    }
    return Object.fromEntries(merged);
  }
}
