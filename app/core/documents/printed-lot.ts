type Text = string | null;

export type PrintedLot = { lotNo?: Text; manufacturedDate?: Text; expiredDate?: Text };

type LineWithLots = PrintedLot & {
  useStocks?: PrintedLot[] | null;
  stocks?: PrintedLot[] | null;
  stock?: PrintedLot | null;
};

/** What the line itself says, else its first lot. A typed number never gets the dates of another lot. */
export function printedLot(line: LineWithLots): PrintedLot {
  const lots = [line.useStocks, line.stocks].find(some => some?.length) ?? [line.stock];
  const lot = lots.find(one => !line.lotNo || !one?.lotNo || one.lotNo === line.lotNo);
  return {
    lotNo: line.lotNo || lot?.lotNo,
    manufacturedDate: line.manufacturedDate || lot?.manufacturedDate,
    expiredDate: line.expiredDate || lot?.expiredDate,
  };
}
