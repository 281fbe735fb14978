/*
 * Turns tiles that already carry their price and stock into plain values for the template. What
 * varies from tile to tile, such as promotions, pictures and edited labels, comes in as maps, and
 * the row looks up its own entries in them. A choice leaves as a whole tile through one of the
 * outputs; the class changes no state of its own.
 */
import { ChangeDetectionStrategy, Component, computed, input, output } from '@angular/core';
import { addIcons } from 'ionicons';
import { closeCircle, informationCircle, informationCircleOutline, pricetag } from 'ionicons/icons';
import { amountOrNull, toNumber, type ItemContent } from '../../../contracts/rules';
import type { PictureMap } from '../../core/attachments';
import { PLACEHOLDER_PICTURE, WALK_IN } from '../../core/records';
import { SharedCommonModule } from '../../widgets/shared';
import { NO_TILE, tileFace, tilePrice, unitKey, type PromotionMap, type Tile } from './tiles';

addIcons({ closeCircle, informationCircle, informationCircleOutline, pricetag });

/** One row of tiles. Its measures come from the grid, as `--columns` and `--picture`. */
@Component({
  selector: 'sv-item-row',
  imports: [SharedCommonModule],
  templateUrl: './item-row.html',
  styleUrl: './item-row.css',
  changeDetection: ChangeDetectionStrategy.OnPush,
})
export class ItemRow {
  readonly items = input.required<readonly Tile[]>();
  readonly marked = input(NO_TILE);
  readonly promotions = input<PromotionMap | null>();
  readonly customerType = input(WALK_IN);
  readonly pictures = input<Readonly<PictureMap>>({});
  readonly itemContents = input<Readonly<Record<string, ItemContent | undefined>>>({});
  readonly counting = input<ReadonlySet<string>>(new Set());
  readonly displayPricePerUnit = input(true);
  readonly displayCostPerUnitInStaff = input(false);
  readonly displayCost = input(false);

  readonly picked = output<Tile>();
  readonly viewInformation = output<Tile>();
  readonly viewPromotion = output<Tile>();

  /**
   * Taken from the first tile alone, so a header text on a later tile doesn't count; undefined
   * when the row is empty.
   */
  protected readonly heading = computed(() => this.items()[0]?.product.headerText);

  /**
   * The three maps have different keys: rowKey for promotions, the product id for pictures, which
   * the units of a product therefore share, and unitKey for edited labels.
   */
  protected readonly views = computed(() =>
    this.items().map(tile => {
      // With shelf "A" and rows 2 the shelf text becomes "A (2)"; with rows alone it is "(2)", and
      // with neither it is empty.
      const { item, unit, product } = tile;
      const promotion = this.promotions()?.[tile.rowKey];
      const picture = this.pictures()[product._id];
      return {
        tile,
        name: item.name,
        face: tileFace(item.name),
        picture: picture === PLACEHOLDER_PICTURE ? '' : picture,
        hasPromotion: !!promotion?._id || !!product.promotion,
        isAddOn: product.promotion?.['promotionType'] === 'add-on',
        isEdited: this.itemContents()[unitKey(product, unit)]?.hasUpdate === true,
        price: tilePrice(item, promotion, this.customerType()),
        stock: toNumber(item.unit?.sumQuantity),
        shelf: [unit.shelf, unit.rows ? `(${unit.rows})` : ''].filter(Boolean).join(' '),
        cost: amountOrNull(item.costPerUnitPOS),
      };
    }),
  );
}
