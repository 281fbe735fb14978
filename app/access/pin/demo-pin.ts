/** The PIN of the demo's owner: it stands in the sample shop, from which the demo account is filled. */
export async function demoPin(): Promise<string> {
  const answer = await fetch('assets/guest/sampleContacts.json');
  const rows = (await answer.json()) as { role?: string; pin?: string }[];
  return rows.find(({ role }) => role === 'leader')?.pin ?? '';
}
