/*
 * Draws an array of records as a table with one header cell per column and one row per record,
 * both in the order given. It keeps no state.
 */
import type { ReactNode } from 'react'
import { Table, TableBody, TableCell, TableHead, TableHeader, TableRow } from './table.tsx'

export interface SimpleDataTableColumn<Row> {
  /**
   * Also the React key of the header and body cells, so two columns must not share an accessor.
   */
  accessor: Extract<keyof Row, string>
  header: string
  render?: (value: Row[Extract<keyof Row, string>], row: Row) => ReactNode
}

export interface SimpleDataTableProps<Row extends { id: string | number }> {
  columns: SimpleDataTableColumn<Row>[]
  data: Row[]
}

/**
 * Without a render function a cell shows String(value), so null appears as the word "null".
 */
export function SimpleDataTable<Row extends { id: string | number }>({
  columns,
  data,
}: SimpleDataTableProps<Row>) {
  return (
    <Table>
      <TableHeader>
        <TableRow>
          {columns.map(column => (
            <TableHead key={column.accessor}>{column.header}</TableHead>
          ))}
        </TableRow>
      </TableHeader>
      <TableBody>
        {data.map(row => (
          <TableRow key={row.id}>
            {columns.map(({ accessor, render }) => (
              <TableCell key={accessor}>
                {render ? render(row[accessor], row) : String(row[accessor])}
              </TableCell>
            ))}
          </TableRow>
        ))}
      </TableBody>
    </Table>
  )
}
