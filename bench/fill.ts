export interface CompanySize {
  /** Number of cash records, deals, approval forms and so on. Some products get several times as many, others fewer. */
  documents: number
  /** Number of days, up to today, over which the documents are spread. */
  days: number
  /** Number of records that aren't written day by day, such as goods and the store's members. */
  standing: number
}

const pictureId = (number: number) => `${number.toString(16).padStart(32, '0')}.jpg`
/** File ids of the first picture that `fillingSql` adds for each of these products. */
export const firstPictureIds = { cash: pictureId(1), filing: pictureId(2 ** 28 + 1), stock: pictureId(2 ** 29 + 1) }

/** SQL that adds many records to the sample company for the measured calls. */
export const fillingSql = ({ documents, days, standing }: CompanySize) => `
  create temp table sample_team as
  select project_id, team_id, array_agg(user_id) as members from team join team_member using (team_id)
  where co_id = (select min(co_id) from company) group by team_id;

  insert into team (team_id, co_id, project_id, team_name, admin_id)
  select 1000 + n, (select min(co_id) from company), 'cash', '团队' || n, 100001 from generate_series(1, 500) n;

  insert into team_member (team_id, user_id, user_name, role)
  select 1000 + n, 100001, '林小满', '操作员' from generate_series(1, 500) n;

  insert into cash_record (team_id, is_in_out, amount, ac_id, type_id, rec_date, detail, creator_id)
  select team_id, case when n % 3 = 0 then 'in' else 'out' end, n % 1000 + 0.25,
    accounts[1 + n % 4], categories[1 + n % 8], current_date - n % ${days}, '第' || n || '笔', 100001
  from generate_series(1, ${documents}) n, (
    select team_id, array_agg(entry_id) filter (where list = 'cash/ac') as accounts,
      array_agg(entry_id) filter (where list = 'cash/type' and details ->> 'inOut' = 'out') as categories
    from dictionary_entry group by team_id) first_entries;

  insert into stored_file (file_id, team_id, user_id, file_type, file_size, signed_at, stored_at)
  select lpad(to_hex(first + n), 32, '0') || '.jpg', team_id, 100001, '.jpg', 100000, written, written
  from (values ('cash', 0), ('filing', 268435456), ('stock', 536870912)) pictured (project_id, first) join sample_team using (project_id),
    generate_series(1, ${documents / 5}) n,
    lateral (select localtimestamp - n * interval '${days} days' / ${documents / 5} as written) stored;

  insert into cash_record (rec_id, team_id, is_in_out, amount, rec_date, detail, creator_id)
  select 16000000 + n, team_id, 'out', 20, current_date - n % ${days}, '小票' || n, 100001
  from generate_series(1, ${documents / 5}) n, sample_team where project_id = 'cash';

  insert into attachment (rec_id, position, team_id, file_id, file_name)
  select rec_id, 0, team_id, lpad(to_hex(rec_id - 16000000), 32, '0') || '.jpg', '小票.jpg'
  from cash_record where rec_id between 16000001 and 16999999;

  insert into goods (prod_id, team_id, code, prod_name, unit, init_qty, init_price, low_qty)
  select 2000000 + n, team_id, 'bench' || n, '商品' || n, '个', 1000000, 3, 5
  from generate_series(1, ${standing / 20}) n, team where project_id = 'stock';

  insert into stock_note (note_id, team_id, direction, note_no, note_date, guid, creator_id)
  select 3000000 + n, team_id, case when n % 3 = 0 then 'out' else 'in' end, 'bench' || n, current_date - n % ${days},
    'bench' || n, 100001
  from generate_series(1, ${documents / 2}) n, team where project_id = 'stock';

  insert into stock_note_line (note_id, position, team_id, prod_id, qty, price)
  select 3000001 + n / 10, n % 10, team_id, 2000001 + n * 7 % ${standing / 20}, 1 + n % 9, 2.5 + n % 4
  from generate_series(0, ${documents * 5 - 1}) n, team where project_id = 'stock';

  insert into goods (prod_id, team_id, code, prod_name, unit, init_qty, init_price, std_price)
  select 4000000 + n, team_id, 'bench' || n, '商品' || n, '个', 100000000, 3, 9.5
  from generate_series(1, ${standing / 20}) n, team where project_id = 'vip';

  insert into customer (cus_id, team_id, cus_name)
  select 4500000 + n, team_id, '会员' || n from generate_series(1, 2000) n, team where project_id = 'vip';

  insert into charge (team_id, charge_no, charge_type, cus_id, charge_date, charge_amt, rec_amt, creator_id)
  select team_id, 'bench' || cus_id, 'amt', cus_id, current_date, 100000000, 100000000, 100001
  from customer where cus_id > 4500000;

  insert into sale (sale_id, team_id, sale_no, sale_guid, biz_type, if_so, cus_id, sale_date, total_amt, rec_amt,
    less_charge_amt, creator_id)
  select 5000000 + n, team_id, 'bench' || n, 'bench' || n, 'amt', case when n % 4 = 0 then 'Y' else 'N' end,
    4500001 + n % 2000, current_date - n % ${days}, 19, case when n % 100 = 0 then 0 else 19 - n % 3 end,
    case when n % 100 = 0 then 0 else n % 3 end, 100001
  from generate_series(1, ${documents * 2}) n, team where project_id = 'vip';

  insert into sale_line (sale_id, prod_id, position, team_id, qty, std_price, price, amt, sale_amt, if_so, sd_id,
    left_on)
  select sale_id, 4000001 + (sale_id * 7 + position) % ${standing / 20}, position, team_id, 1, 9.5, 9.5, 9.5, 9.5, if_so,
    case when sale_id % 400 = 0 or if_so = 'N' then null else 1 end,
    case when sale_id % 400 <> 0 then sale_date end
  from sale, generate_series(0, 1) position where sale_id > 5000000;

  insert into account (user_id, user_name) select 6000000 + n, '员工' || n from generate_series(1, 500) n;

  insert into team_member (team_id, user_id, user_name, role, joined_at)
  select team_id, user_id, user_name, '普通用户', current_date - 100 from team, account
  where project_id = 'attend' and user_id > 6000000;

  -- One member in ten has clocked in on all days, the others only since the start of last month.
  insert into attend_clock (team_id, user_id, rec_date, place, minute, due, point_type)
  select team_id, user_id, day::date, place, 530 + place * 180 + user_id % 20, 540 + place * 180, 'none'
  from team_member, unnest(array[0, 3]) place, generate_series(current_date - ${days}, current_date - 1, '1 day') day
  where user_id > 6000000 and extract(isodow from day) < 6
    and (user_id % 10 = 0 or day >= date_trunc('month', current_date) - interval '1 month');

  insert into crm_record (cus_id, team_id, if_cus, if_public, sales_id, cus_no, cus_name, cus_status, tags, level,
    mobile, birthdate, creator_id, create_date, status_since, owned_since)
  select 7000000 + n, team_id, 'Y', case when n % 10 = 0 then 'Y' else 'N' end,
    case when n % 10 > 0 then members[1 + n / 10 % array_length(members, 1)] end,
    'bench' || n, '客户' || n, case when n < 500 then statuses[1 + n * 7 % 8] else '已成交' end, case when n % 3 = 0 then array['咖啡馆'] else '{}' end, '普通',
    13000000000 + n, date '1970-01-01' + n % 15000, 100001, localtimestamp - n * interval '${days} days' / ${documents},
    current_date - n % 200, current_date - n % 400
  from generate_series(1, ${documents}) n, sample_team join (
    select team_id, array_agg(name) as statuses from dictionary_entry
    where list = 'crm/cusstatus' group by team_id) process using (team_id);

  insert into crm_act (team_id, cus_id, act_date, act_type, detail, editor_id, create_date)
  select team_id, 7000001 + n % ${documents}, current_date - n * ${days} / ${documents * 3},
    (array['打电话', '发微信', '拜访', '发邮件', '其它'])[1 + n % 5], '第' || n || '次跟进', members[1 + n % array_length(members, 1)],
    localtimestamp - n * interval '${days} days' / ${documents * 3}
  from generate_series(0, ${documents * 3 - 1}) n, sample_team where project_id = 'crm';

  insert into crm_deal (team_id, cus_id, sales_id, rec_date, amount)
  select team_id, 7000001 + n * 7 % ${documents}, members[1 + n % array_length(members, 1)], current_date - n % ${days}, 100 + n % 900
  from generate_series(1, ${documents}) n, sample_team where project_id = 'crm';

  insert into crm_deal_line (rec_id, position, team_id, prod_id, qty, price)
  select rec_id, position, crm_deal.team_id, (select min(prod_id) from goods where goods.team_id = crm_deal.team_id), 1, 50
  from crm_deal, generate_series(0, 1) position where cus_id > 7000000;

  insert into custom_form (form_id, team_id, form_name, owner_user_id, rec_status, field_list)
  select 8000000, team_id, '订单', 100001, '新,已做', '[
      {"fieldId": "title", "fieldName": "品名", "fieldType": "单行框", "fieldData": "", "ifPrivate": "N"},
      {"fieldId": "size", "fieldName": "大小", "fieldType": "单选框", "fieldData": "大,中,小", "ifPrivate": "N"},
      {"fieldId": "taste", "fieldName": "口味", "fieldType": "多选框", "fieldData": "甜,咸", "ifPrivate": "N"},
      {"fieldId": "qty", "fieldName": "数量", "fieldType": "数字框", "fieldData": "", "ifPrivate": "N"}]'
  from team where project_id = 'form';

  insert into form_record (rec_id, team_id, form_id, rec_no, rec_status, field_values, creator_user_id,
    creator_user_name)
  select 8000000 + n, team_id, 8000000, n, case when n % 3 = 0 then '新' else '已做' end,
    jsonb_build_object('title', '蛋糕' || n, 'size', (array['大', '中', '小'])[1 + n % 3],
      'taste', (array['甜', '咸', '甜,咸'])[1 + n % 3], 'qty', (n % 9)::text),
    case when n % 50 = 0 then 100001 else 6000000 + n % 500 end, '顾客' || n % 500
  from generate_series(1, ${documents}) n, team where project_id = 'form';

  insert into acct_voucher (v_id, team_id, period, v_no, v_date, approver_id, creator_id)
  select 9000000 + n, team_id, to_char(current_date - n % ${days}, 'YYYYMM'), 1000 + n, current_date - n % ${days}, 100001, 100001
  from generate_series(1, ${documents / 2}) n, team where project_id = 'acct';

  -- Turns off the trigger that checks whether a voucher balances: all of these do, and it would take minutes.
  alter table acct_line disable trigger acct_inserted_balance;
  insert into acct_line (v_id, position, team_id, period, ac_id, debit, credit, detail)
  select v_id, position, acct_voucher.team_id, period, accounts[1 + (v_id * 7 + position * 3) % array_length(accounts, 1)],
    case when position % 2 = 0 then 10 + v_id % 90 else 0 end, case when position % 2 = 1 then 10 + v_id % 90 else 0 end,
    '第' || v_no || '号'
  from acct_voucher, generate_series(0, 3) position, (
    select array_agg(ac_id) as accounts from acct_account account join team using (team_id)
    where project_id = 'acct' and not exists (
      select from acct_account below where below.team_id = account.team_id and below.p_id = account.ac_id)) leaves
  where v_id > 9000000;
  alter table acct_line enable trigger acct_inserted_balance;

  insert into reminder (team_id, user_id, subject, remind_date, detail, if_finish, if_noticed)
  select team_id, 100001, '回访', localtimestamp - n * interval '${days} days' / ${documents}, '第' || n || '次',
    case when n > 20 then 'Y' else 'N' end, 'Y'
  from generate_series(1, ${documents}) n, team where project_id = 'crm';

  insert into crm_oppt (team_id, cus_id, oppt_name, owner_id)
  select team_id, 7000001 + n, '商机' || n, 100001
  from generate_series(0, ${documents / 10 - 1}) n, team where project_id = 'crm';

  -- Thirty people report each day.
  insert into team_member (team_id, user_id, user_name, role)
  select team_id, user_id, user_name, '普通用户' from team, account
  where project_id = 'workrept' and user_id between 6000001 and 6000030;

  insert into work_report (team_id, creator_id, rept_type, rept_date, end_date, detail, data_list, copy_to_user_ids, push,
    guid, create_date)
  select team_id, 6000001 + n % 30, '日报', to_char(day, 'YYYY年FMMM月FMDD日'), day, '第' || n || '份', '[]',
    case when n % 3 = 0 then 'all' else '' end, 'NONE', 'bench' || n, day + interval '18 hours'
  from team, generate_series(0, ${documents - 1}) n, lateral (select current_date - n / 30 as day) written
  where project_id = 'workrept';

  -- Twenty projects are under way at any time, with ten tasks each.
  insert into project (project_id, team_id, project_name, owner_user_id, if_finish, last_edit_date, create_date)
  select 10000000 + n, team_id, '项目' || n, members[1 + n % array_length(members, 1)], case when n < 20 then 'N' else 'Y' end,
    edited, edited
  from sample_team, generate_series(0, ${documents / 50}) n,
    lateral (select localtimestamp - n * interval '${days} days' / ${documents / 50} as edited) work
  where project_id = 'proj';

  insert into project_task (task_id, team_id, project_id, division_id, task_name, if_finish, finished_at, creator_id,
    owner_user_id, member_user_ids, due_date, create_date)
  select 11000000 + n, team_id, project.project_id, 1, '任务' || n, if_finish, case if_finish when 'Y' then last_edit_date end,
    owner_user_id, members[1 + n % array_length(members, 1)], jsonb_build_array(owner_user_id::text), last_edit_date::date,
    last_edit_date
  from generate_series(0, ${documents / 5}) n join project on project.project_id = 10000000 + n / 10
  join sample_team using (team_id);

  insert into comment (team_id, doc_type, doc_id, user_id, detail, reply_date)
  select team_id, 'task', task_id, owner_user_id, '做完了', create_date from project_task
  where task_id between 11000000 and 11999999;

  insert into lend (lend_id, team_id, lend_no, lend_user_id, end_date, lend_status, apply_date, lend_date, return_date)
  select 12000000 - n, team_id, 'bench' || n, members[1 + n % array_length(members, 1)], asked + 7,
    case when n < 10 then '待审批' when n < 100 then '待归还' else '已归还' end, asked, case when n >= 10 then asked end,
    case when n >= 100 then asked + 3 end
  from generate_series(0, ${documents / 2 - 1}) n, sample_team,
    lateral (select current_date - n * ${days} / ${documents / 2} as asked) request
  where project_id = 'lend';

  insert into goods (prod_id, team_id, code, prod_name, unit, init_qty)
  select 12000000 + n, team_id, 'bench' || n, '物品' || n, '个', 1000000
  from generate_series(1, ${standing / 20}) n, team where project_id = 'lend';

  insert into lend_line (lend_id, prod_id, position, team_id, lend_qty, return_qty)
  select lend_id, 12000001 + (lend_id + position) % ${standing / 20}, position, team_id, 1, case when lend_status = '已归还' then 1 else 0 end
  from lend, generate_series(0, 1) position where lend_no like 'bench%';

  insert into lend_return (lend_id, prod_id, team_id, return_day, qty)
  select lend_id, prod_id, line.team_id, return_date, return_qty from lend_line line join lend using (lend_id)
  where return_qty > 0 and lend_no like 'bench%';

  insert into check_record (team_id, point_id, user_id, remark, bill_result_list, check_date)
  select team_id, points[1 + n % array_length(points, 1)], 100001, '', '[]', localtimestamp - n * interval '${days} days' / ${documents}
  from generate_series(1, ${documents}) n, (select team_id, array_agg(point_id) as points from check_point group by team_id) patrol;

  insert into flower (team_id, sender_id, receiver_id, reason, send_date)
  select team_id, members[1 + n / 7 % array_length(members, 1)], members[1 + n % array_length(members, 1)], '谢谢', localtimestamp - n * interval '${days} days' / ${documents / 20}
  from generate_series(1, ${documents / 20}) n, sample_team where project_id = 'star';

  insert into notice (notice_id, team_id, subject, creator_id, create_date)
  select 13000000 + n, team_id, '通知' || n, 100001, localtimestamp - n * interval '${days} days' / ${documents / 10}
  from generate_series(1, ${documents / 10}) n, team where project_id = 'notice';

  insert into notice_reading (notice_id, user_id, team_id)
  select notice_id, user_id, team_id from notice join team_member using (team_id) where notice_id between 13000000 and 13999999;

  -- Twenty applications are under way at any time.
  insert into appr_apply (apply_id, team_id, form_id, version_id, subject, main, items)
  select 14000000 - n, team_id, form_id, version_id, '申请' || n, '{}', '[]'
  from generate_series(0, ${documents / 5}) n, (select * from appr_form order by form_id limit 1) form;

  insert into flow (doc_id, team_id, applicant_id, apply_status, step_id, applied_at)
  select apply_id, team_id, members[1 + apply_id % array_length(members, 1)],
    case when apply_id > 14000000 - 20 then '审批中' else '已通过' end, 15000000 + apply_id,
    localtimestamp - (14000000 - apply_id) * interval '${days} days' / ${documents / 5}
  from appr_apply join sample_team using (team_id)
  where subject like '申请%' and apply_id > 13000000;

  insert into flow_step (step_id, doc_id, team_id, position, approver_id, step_name, result, opened_at, acted_at)
  select step_id, doc_id, team_id, 0, members[1 + doc_id / 5 % array_length(members, 1)], '审批', case apply_status when '已通过' then '同意' end, applied_at,
    case apply_status when '已通过' then applied_at end
  from flow join sample_team using (team_id) where doc_id > 13000000;

  insert into flow_copy (doc_id, user_id, team_id, position)
  select doc_id, 100001, team_id, 0 from flow where doc_id > 13000000;

  insert into outsign (team_id, signer_id, sign_datetime, location, gps_jd, gps_wd, detail)
  select team_id, 100001, localtimestamp - n * interval '${days} days' / ${documents}, '杭州', '120.1', '30.2', ''
  from generate_series(1, ${documents}) n, team where project_id in ('crm', 'attend');

  -- A hundred files in each folder.
  insert into cabinet_root (root_id, team_id, root_name, root_type, owner_id, reader_ids, editor_ids)
  select 18000000, team_id, '合同', 'share', 100001, '["all"]', '["all"]' from team where project_id = 'filing';

  insert into cabinet_item (item_id, team_id, kind, item_name, root_id, parent_id, creator_id)
  select 18000001 + n, team_id, 'folder', '第' || n || '卷', root_id, root_id, 100001
  from generate_series(0, ${Math.ceil(documents / 500)}) n, cabinet_root where root_id = '18000000';

  insert into cabinet_item (item_id, team_id, kind, item_name, root_id, parent_id, creator_id, create_date)
  select file_id, team_id, 'file', '合同' || n || '.jpg', 18000000, 18000001 + n / 100, 100001, signed_at
  from generate_series(1, ${documents / 5}) n join stored_file on file_id = lpad(to_hex(268435456 + n), 32, '0') || '.jpg';

  insert into cabinet_log (team_id, file_id, user_id, act_type, act_date)
  select team_id, item_id, 100001, act_type, create_date
  from cabinet_item, unnest(array['上传', '查看', '下载']) act_type where root_id = '18000000' and kind = 'file';

  insert into cabinet_favorite (team_id, file_id, user_id)
  select team_id, item_id, 100001 from cabinet_item where root_id = '18000000' and item_name like '合同%' order by create_date limit 50;

  -- Thirty people are paid each month. The first is the demo account, which the measured calls use.
  insert into payroll (pay_id, team_id, pay_name, user_name_field, pay_amt_field, creator_id, create_date)
  select 17000001 + n, team_id, '第' || n || '月', '姓名', '实发工资', 100001, localtimestamp - n * interval '1 month'
  from generate_series(0, ${Math.floor(days / 31)}) n, team where project_id = 'salary';

  insert into payslip (item_id, pay_id, team_id, position, user_id, user_name, pay_amt, data, if_send, read_date)
  select 17500001 + (pay_id - 17000001) * 30 + n, pay_id, team_id, n, case n when 0 then 100001 else 6000000 + n end,
    '员工' || n, 5000, '{"姓名": "员工", "实发工资": "5000"}', 'Y', create_date
  from payroll, generate_series(0, 29) n where pay_id between 17000001 and 17499999;

  insert into quotation (quo_id, team_id, quo_no, quo_date, cus_id, sales_id, amt, tax_amt, item_list, guid, create_date)
  select 19000000 + n, team_id, 'bench' || n, day, customers[1 + n % array_length(customers, 1)], 100001, 100, 113,
    jsonb_build_array(jsonb_build_object('prodName', '可颂', 'qty', '10', 'price', '10', 'taxPrice', '11.3')), 'bench' || n, day
  from generate_series(1, ${documents / 5}) n,
    lateral (select current_date - n * ${days} / ${documents / 5} as day) written,
    (select team_id, array_agg(cus_id) as customers from inventory_customer group by team_id) inventory;

  analyze;`
