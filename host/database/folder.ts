/**
 * Name of the folder, below the application data folder, that holds everything an account keeps in its local
 * database. `name` is the database name, a hyphen and the account's id.
 */
export function databaseFolderName(name: string): string {
  return name.toLowerCase().replace(/[^a-z0-9_$()+-]/g, '-');
}
